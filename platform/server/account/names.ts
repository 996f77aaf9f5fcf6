export const isAccountName = (text: string) => /^[A-Za-z0-9]{4,20}$/.test(text);

/** Mobile numbers of the Chinese mainland are checked closely, others by their length. */
export const isPhone = (areaCode: string, digits: string) =>
  /^\+\d{1,4}$/.test(areaCode) && (areaCode === '+86' ? /^1[3-9]\d{9}$/ : /^\d{4,14}$/).test(digits);
