import { IconUserOff } from '@tabler/icons-react';
import { type FormEvent, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CustomerWithBalance } from '../api/records/customers.ts';
import { type Contact, ContactFields, contactFault } from '../customers/contact-fields.tsx';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { assertNoFault } from '../ui/sending/input-problem.ts';
import { useActions } from '../ui/sending/use-actions.ts';
import { useToast } from '../ui/toasts.tsx';
import { AnonymizeDialog } from './anonymize-dialog.tsx';

/** What a customer may ask about their own data: to correct it, to be given it, to be forgotten. */
export function PrivacySection({
  customer,
  onChanged,
  onAnonymized,
}: {
  customer: CustomerWithBalance;
  onChanged: () => Promise<void>;
  onAnonymized: () => void;
}) {
  const { customerId } = customer;
  const { data: privacy, reload } = useApiData(() => tillApi.customerPrivacy(customerId), [customerId]);
  const [anonymizing, setAnonymizing] = useState(false);
  const anonymizedAt = privacy?.anonymizedAt ?? customer.anonymizedAt;

  return (
    <DrawerSection title={translate('Données personnelles')}>
      <p className="min-h-lh text-ink-soft text-sm">
        {anonymizedAt
          ? translate(
              "Client anonymisé le {date}. Son identité a été effacée ; les montants et l'historique sont conservés.",
              { date: formatShortDateTime(anonymizedAt) },
            )
          : privacy && consentText(privacy.consents.at(-1))}
      </p>
      {!anonymizedAt && (
        <CorrectionOfContact customer={customer} onChanged={() => Promise.all([reload(), onChanged()])} />
      )}
      <div className="mt-4 flex flex-wrap items-center gap-2">
        <span className="me-auto font-semibold text-sm">{translate('Exporter ses données')}</span>
        {(['json', 'csv'] as const).map((format) => (
          <DownloadLink key={format} href={tillApi.customerExportUrl(customerId, format)}>
            {format.toUpperCase()}
          </DownloadLink>
        ))}
      </div>
      {!anonymizedAt && (
        <div className="mt-4 border-line border-t pt-4">
          <Button variant="danger" onClick={() => setAnonymizing(true)}>
            <IconUserOff aria-hidden size={18} />
            {translate('Anonymiser')}
          </Button>
        </div>
      )}
      {anonymizing && (
        <AnonymizeDialog
          customer={customer}
          onClose={() => setAnonymizing(false)}
          onDone={() => {
            void onChanged();
            onAnonymized();
          }}
        />
      )}
    </DrawerSection>
  );
}

function consentText(latest: { granted: boolean; recordedAt: string } | undefined): string {
  if (!latest) return translate('Aucun accord de contact enregistré.');
  const date = formatShortDateTime(latest.recordedAt);
  return latest.granted
    ? translate('Accord pour être contacté enregistré le {date}.', { date })
    : translate('Accord retiré le {date}.', { date });
}

function CorrectionOfContact({
  customer,
  onChanged,
}: {
  customer: CustomerWithBalance;
  onChanged: () => Promise<unknown>;
}) {
  const toast = useToast();
  const { running, refusal, run } = useActions<'correct' | 'withdraw'>();
  const draft = useDraft<Contact>({
    name: customer.displayName,
    phone: customer.phone ?? '',
    consent: false,
  });
  const displayName = draft.values.name.trim();
  const phone = draft.values.phone.trim() || null;
  const changes = {
    ...(displayName !== customer.displayName && { displayName }),
    ...(phone !== customer.phone && { phone, ...(phone && { contactConsent: true }) }),
  };

  function correct(event: FormEvent): void {
    event.preventDefault();
    void run('correct', async () => {
      assertNoFault(contactFault(draft.values, customer.phone));
      await tillApi.correctCustomer(customer.customerId, changes);
      toast(translate('Fiche client corrigée.'));
      await onChanged();
      draft.change({ consent: false });
    });
  }

  const withdraw = () =>
    run('withdraw', async () => {
      await tillApi.setContactConsent(customer.customerId, false);
      toast(translate('Accord retiré : le téléphone a été effacé.'));
      draft.change({ phone: '' });
      await onChanged();
    });

  return (
    <form className="grid gap-3" onSubmit={correct}>
      <ContactFields draft={draft} storedPhone={customer.phone} />
      {refusal && <Alert>{refusal}</Alert>}
      <div className="flex flex-wrap gap-2">
        <Button
          type="submit"
          variant="primary"
          loading={running === 'correct'}
          disabled={running !== null || Object.keys(changes).length === 0}
        >
          {translate('Corriger')}
        </Button>
        {customer.phone && (
          <Button disabled={running !== null} onClick={withdraw}>
            {translate("Retirer l'accord de contact")}
          </Button>
        )}
      </div>
    </form>
  );
}
