/*
 * Shows an authorization letter as a page and saves the same text as a picture. The words come
 * from translations filled with the signed-in account and the shared verification draft, so what
 * was typed in the form appears here without being passed along. One letter object feeds both the
 * markup and the canvas renderer, which keeps the two in step.
 */
import { useTranslation } from 'react-i18next';
import { i18n, MOBILE_NS } from '@/i18n/i18n';
import { isChinese } from '@/i18n/localePreference';
import { saveChatMedia } from '@/media/saveMedia';
import { useSelfInfo } from '@/store/entityViews';
import { BottomBar } from '@/ui/BottomBar';
import { Button } from '@/ui/Button';
import { showToast } from '@/ui/feedback';
import { TopBar } from '@/ui/TopBar';
import { useExclusive } from '@/ui/useExclusive';
import { type Letter, renderAuthorizationLetter } from './letterCanvas';
import './letterPage.css';
import { useVerificationDraft } from './verificationDraft';

/** To be filled in by hand. */
const BLANKS = { chinese: '＿＿＿＿＿＿', latin: '__________' };

function useLetter(inChinese: boolean): Letter {
  const { t } = useTranslation(MOBILE_NS);
  const draft = useVerificationDraft();
  const { userID, nickname } = useSelfInfo();
  // A text of nothing but spaces counts as empty and becomes a line to write on; " Acme " is
  // printed as "Acme". The line uses full-width characters in Chinese to match the text around it.
  const filled = (text: string) => text.trim() || (inChinese ? BLANKS.chinese : BLANKS.latin);
  const account = { userID, nickname };
  const organisation = { orgName: filled(draft.orgName), creditCode: filled(draft.creditCode) };
  const contact = { contactName: filled(draft.contactName), contactPhone: filled(draft.contactPhone) };
  return {
    title: t('uirVerificationLetterTitle'),
    to: t('uirVerificationLetterTo'),
    paragraphs: [
      t('uirVerificationLetterP1', { ...organisation, ...account }),
      t('uirVerificationLetterP2'),
      t('uirVerificationLetterP3'),
      t('uirVerificationLetterContact', contact),
    ],
    seal: t('uirVerificationLetterSeal'),
    date: t('uirVerificationLetterDate'),
  };
}

/** The letter that a company prints, stamps and photographs. */
export default function LetterPage() {
  const { t } = useTranslation(MOBILE_NS);
  // An empty language falls back to Chinese. The flag picks the blanks and is passed to the
  // renderer too.
  const inChinese = isChinese(i18n.language || 'zh-CN');
  const letter = useLetter(inChinese);
  const { busy, run } = useExclusive();

  const save = () =>
    void run(async () => {
      // Declared outside the try so that the finally block can reach it, whether rendering, saving
      // or neither failed.
      let url = '';
      try {
        url = URL.createObjectURL(await renderAuthorizationLetter(letter, inChinese));
        // Must be awaited: the object URL is revoked right afterwards, and the picture has to stay
        // readable until the saving is over.
        await saveChatMedia(url, { kind: 'image', name: `${letter.title}.png` });
        showToast(t('uirChatSavedToAlbum'), 'success');
      } catch (error) {
        console.warn('[verification-letter] save failed', error);
        showToast(t('operationFailed'), 'error');
      } finally {
        URL.revokeObjectURL(url);
      }
    });

  return (
    <>
      <TopBar back title={t('uirVerificationFormLetterTemplate')} />
      <main className="vq-scroll vq-letter">
        <article className="vq-letter__sheet">
          <h2 className="vq-letter__title">{letter.title}</h2>
          <p className="vq-letter__to">{letter.to}</p>
          {letter.paragraphs.map((paragraph) => (
            <p key={paragraph}>{paragraph}</p>
          ))}
          <div className="vq-letter__end">
            <span>{letter.seal}</span>
            <span>{letter.date}</span>
          </div>
        </article>
        <p className="vq-letter__how">{t('uirVerificationLetterHowto')}</p>
      </main>
      <BottomBar>
        <Button size="lg" block loading={busy} onClick={save}>
          {t('uirVerificationLetterSave')}
        </Button>
      </BottomBar>
    </>
  );
}
