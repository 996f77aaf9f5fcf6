export const DEFAULT_COUNTRY_CODE = '+86';

/** The country codes to choose from, with the text keys of their countries. */
export const AREA_CODES = [
  { code: '+86', labelKey: 'country.CN' },
  { code: '+852', labelKey: 'country.HK' },
  { code: '+853', labelKey: 'country.MO' },
  { code: '+886', labelKey: 'country.TW' },
  { code: '+1', labelKey: 'country.US' },
  { code: '+44', labelKey: 'country.GB' },
  { code: '+81', labelKey: 'country.JP' },
  { code: '+82', labelKey: 'country.KR' },
  { code: '+65', labelKey: 'country.SG' },
  { code: '+60', labelKey: 'country.MY' },
  { code: '+66', labelKey: 'country.TH' },
  { code: '+84', labelKey: 'country.VN' },
  { code: '+62', labelKey: 'country.ID' },
  { code: '+63', labelKey: 'country.PH' },
  { code: '+61', labelKey: 'country.AU' },
  { code: '+7', labelKey: 'country.RU' },
  { code: '+49', labelKey: 'country.DE' },
  { code: '+33', labelKey: 'country.FR' },
] as const;

/** Full-width digits count as digits. */
export const digitsOnly = (text: string) => text.normalize('NFKC').replace(/\D+/g, '');
