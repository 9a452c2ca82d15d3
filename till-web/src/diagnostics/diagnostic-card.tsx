/*
 * Prepares a diagnostic, shows its whole text, and sends it to support once the consent box is
 * ticked. Preparing fills the state that brings up the text and the sending buttons; uploading
 * then replaces that state with a receipt. Both actions go through one runner, so a refusal of
 * either appears in the same alert. The prepared text, the consent and the receipt are separate
 * states, and preparing again resets the last two before the new text arrives.
 */
import { IconLifebuoy, IconSend } from '@tabler/icons-react';
import { useState } from 'react';
import { setupApi } from '../api/calls/setup-api.ts';
import type { PreparedDiagnostic } from '../api/records/office.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { shortId } from '../format/short-id.ts';
import { formatBytes } from '../format/units.ts';
import { leftToRight, translate, translateWithBrand } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { CheckField, TextArea } from '../ui/forms/fields.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { useActions } from '../ui/sending/use-actions.ts';
import { TitleWithIcon } from '../ui/title-with-icon.tsx';
import { useToast } from '../ui/toasts.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/** Nothing leaves the till before somebody has had exactly that text before their eyes, and agreed. */
export function DiagnosticCard() {
  const [diagnostic, setDiagnostic] = useState<PreparedDiagnostic>();
  const [consented, setConsented] = useState(false);
  // Outlives the diagnostic it came from: the reference stays on screen after the text is gone,
  // until another diagnostic is prepared.
  const [receipt, setReceipt] = useState<{ bundleId: string; expiresAt: string }>();
  // `running` names the action under way, or is null. The name puts the spinner on the right
  // button, and the null test keeps cancelling disabled while a request is open.
  const { running, refusal, run } = useActions<'prepare' | 'upload'>();
  const toast = useToast();

  async function prepare(): Promise<void> {
    // Cleared before the request, so an old reference cannot be taken for that of the diagnostic
    // being prepared, even when preparing fails.
    setReceipt(undefined);
    // Cancelling leaves the tick as it was. Without this reset, the next text would appear already
    // agreed to, before anybody had read it.
    setConsented(false);
    setDiagnostic(await setupApi.prepareDiagnostic());
  }

  async function upload({ id, sha256 }: PreparedDiagnostic): Promise<void> {
    // The request names the prepared bundle by its id and sha256 and carries no text from this
    // screen. When it rejects, the lines below do not run, so the text and the tick stay in place
    // for another attempt.
    setReceipt(await setupApi.uploadDiagnostic(id, sha256));
    setDiagnostic(undefined);
    toast(translate('Diagnostic envoyé au support'));
  }

  return (
    <Card>
      <SectionHeader
        title={<TitleWithIcon icon={IconLifebuoy}>{translate('Partager un diagnostic')}</TitleWithIcon>}
        sub={translateWithBrand(
          'Pour aider le support {brand} : versions, état du poste, synchronisation et erreurs récentes. Jamais vos ventes, vos clients ni vos clés.',
        )}
      />
      <div className="grid grid-cols-1 gap-3">
        {receipt && (
          <Alert tone="ok">
            {translate('Diagnostic envoyé. Référence à communiquer au support :')}{' '}
            <LeftToRight className="font-bold">{shortId(receipt.bundleId)}</LeftToRight>.{' '}
            {translate('Il sera supprimé automatiquement le {date}.', {
              date: formatShortDateTime(receipt.expiresAt),
            })}
          </Alert>
        )}
        {diagnostic && (
          <ContentToApprove diagnostic={diagnostic} consented={consented} onConsent={setConsented} />
        )}
        {refusal && <Alert>{refusal}</Alert>}
        {diagnostic ? (
          <div className="flex flex-wrap gap-2">
            <Button
              variant="primary"
              size="touch"
              disabled={!consented}
              loading={running === 'upload'}
              onClick={() => run('upload', () => upload(diagnostic))}
            >
              <IconSend aria-hidden size={18} className="rtl:-scale-x-100" />
              {translate('Envoyer au support')}
            </Button>
            <DownloadLink href={setupApi.diagnosticDownloadUrl(diagnostic.id)}>
              {translate('Télécharger le fichier')}
            </DownloadLink>
            <Button
              size="touch"
              variant="ghost"
              disabled={running !== null}
              onClick={() => setDiagnostic(undefined)}
            >
              {translate('Annuler')}
            </Button>
          </div>
        ) : (
          <Button
            size="touch"
            className="w-fit"
            loading={running === 'prepare'}
            onClick={() => run('prepare', prepare)}
          >
            {translate('Préparer un diagnostic')}
          </Button>
        )}
      </div>
    </Card>
  );
}

/**
 * Shows the text read-only and reports the tick upwards. It keeps no state of its own, because the
 * card needs the consent to enable its send button.
 */
function ContentToApprove({
  diagnostic,
  consented,
  onConsent,
}: {
  diagnostic: PreparedDiagnostic;
  consented: boolean;
  /**
   * Called with false as well when the box is unticked, which disables sending again.
   */
  onConsent: (given: boolean) => void;
}) {
  return (
    <>
      <p className="text-sm">
        {translate(
          'Voici exactement ce qui sera partagé ({size}). Les noms, téléphones, e-mails et identifiants de personnes ont été masqués.',
          { size: leftToRight(formatBytes(diagnostic.bytes)) },
        )}
      </p>
      <TextArea
        readOnly
        dir="ltr"
        wrap="off"
        aria-label={translate('Contenu du diagnostic')}
        className="h-72 font-[monospace] text-xs"
        value={diagnostic.content}
      />
      <CheckField checked={consented} onChange={({ target }) => onConsent(target.checked)}>
        {translateWithBrand(
          "J'ai lu ce contenu et j'accepte de l'envoyer au support {brand} (conservé 30 jours).",
        )}
      </CheckField>
    </>
  );
}
