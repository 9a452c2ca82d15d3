import type { ReactNode } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { PrinterSettings } from '../api/records/device.ts';
import { useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { ReceiptView } from '../receipts/receipt-view.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Field, FormGrid, Input } from '../ui/forms/fields.tsx';
import { ButtonRow } from '../ui/forms/setting-card.tsx';
import { SettingToggle } from '../ui/forms/setting-toggle.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { useActions } from '../ui/sending/use-actions.ts';
import { useToast } from '../ui/toasts.tsx';
import { isPort, PaperWidthChoice, PrinterAddressFields } from './printer-fields.tsx';
import { sampleReceipt } from './sample-receipt.ts';
import { directionOf, ShopIdentityFields } from './shop-identity-fields.tsx';

/** The settings while they are edited. The port stays as it is typed. */
type Form = Omit<PrinterSettings, 'port'> & { port: string };

interface FormProps {
  form: Form;
  change: (changes: Partial<Form>) => void;
}

const toForm = (settings: PrinterSettings): Form => ({ ...settings, port: String(settings.port) });

/** What this till prints with: its receipt printer, its cash drawer, the head of its receipts. */
export function ReceiptSettings({
  stored,
  children,
}: {
  stored: PrinterSettings;
  /** What follows them, beside the preview. */
  children: ReactNode;
}) {
  const { me } = useSession();
  const { values: form, change } = useDraft(() => toForm(stored));
  const validPort = isPort(form.port);
  const store = () => tillApi.savePrinterSettings({ ...form, port: Number(form.port) });

  const toast = useToast();
  const { running, refusal, run } = useActions<'save' | 'test'>();
  const save = () =>
    run('save', async () => {
      change(toForm(await store()));
      toast(translate('Réglages enregistrés'));
    });
  const test = () =>
    run('test', async () => {
      await store();
      await tillApi.printerTest();
      toast(translate("Page de test envoyée à l'imprimante"));
    });

  return (
    <>
      {/* The buttons stand at the end of a long page: what they were refused follows there. */}
      {refusal && <Alert className="sticky top-2 z-10 mb-4 shadow-key">{refusal}</Alert>}
      <div className="grid items-start gap-4 lg:grid-cols-[minmax(0,1fr)_80mm]">
        <div className="grid min-w-0 gap-4">
          <PrinterCard form={form} change={change} />
          <HeaderCard form={form} change={change} />
          <ButtonRow>
            <Button
              size="touch"
              variant="primary"
              loading={running === 'save'}
              disabled={!validPort}
              onClick={save}
            >
              {translate('Enregistrer')}
            </Button>
            <Button
              size="touch"
              loading={running === 'test'}
              disabled={!form.host || !validPort}
              onClick={test}
            >
              {translate('Imprimer une page de test')}
            </Button>
          </ButtonRow>
        </div>
        <section className="lg:sticky lg:top-6 lg:row-span-2">
          <SectionHeader title={translate('Aperçu')} />
          <ReceiptView
            receipt={sampleReceipt(me, form.header)}
            paperWidth={form.paperWidth}
            className="mx-auto"
          />
        </section>
        <div className="grid min-w-0 gap-4">{children}</div>
      </div>
    </>
  );
}

function PrinterCard({ form, change }: FormProps) {
  return (
    <Card>
      <SectionHeader
        title={translate('Imprimante ticket')}
        sub={translate(
          "Imprimante réseau ESC/POS (port 9100). Sans imprimante, les reçus s'impriment depuis le navigateur.",
        )}
      />
      <PrinterAddressFields
        printer={form}
        example="192.168.1.50"
        hint={translate('Laissez vide pour imprimer depuis le navigateur.')}
        onChange={change}
      />
      <div className="mt-4 grid gap-2">
        <PaperWidthChoice value={form.paperWidth} onChange={(paperWidth) => change({ paperWidth })} />
        <SettingToggle
          label={translate('Imprimer automatiquement après chaque vente')}
          checked={form.autoPrint}
          onChange={(autoPrint) => change({ autoPrint })}
        />
        <SettingToggle
          label={translate("Ouvrir le tiroir-caisse lors d'un paiement en espèces")}
          checked={form.openDrawerOnCash}
          onChange={(openDrawerOnCash) => change({ openDrawerOnCash })}
        />
      </div>
    </Card>
  );
}

function HeaderCard({ form, change }: FormProps) {
  const { header } = form;
  const edit = (changes: Partial<PrinterSettings['header']>) => change({ header: { ...header, ...changes } });
  return (
    <Card>
      <SectionHeader
        title={translate('En-tête du reçu')}
        sub={translate('Coordonnées et identifiants imprimés en haut de chaque reçu.')}
      />
      <FormGrid>
        <ShopIdentityFields header={header} edit={edit} />
        <Field label={translate('Message de bas de reçu')} className="col-span-full">
          <Input
            dir={directionOf(header.footer)}
            placeholder={translate('Merci de votre visite !')}
            value={header.footer ?? ''}
            onChange={({ target }) => edit({ footer: target.value || null })}
          />
        </Field>
      </FormGrid>
    </Card>
  );
}
