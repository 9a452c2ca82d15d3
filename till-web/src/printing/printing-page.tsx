import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import type { PrinterSettings } from '../api/records/device.ts';
import { tillApi } from '../api/till-api.ts';
import { useLocale } from '../format/locale.ts';
import { currentLanguage, translate } from '../language/translate.ts';
import { ReceiptView } from '../receipts/receipt-view.tsx';
import { sellerIdFields } from '../rules/identity-numbers.ts';
import { useApiData } from '../shell/api-data.ts';
import { useSession } from '../shell/session.ts';
import { Button } from '../ui/button.tsx';
import { ChoiceButtons } from '../ui/choice-buttons.tsx';
import { Field, FormGrid, Input } from '../ui/fields.tsx';
import { Card, PageHeader, SectionHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { SettingToggle } from '../ui/setting-toggle.tsx';
import { useToast } from '../ui/toasts.tsx';
import { useActions } from '../ui/use-actions.ts';
import { sampleReceipt } from './sample-receipt.ts';

/** The settings while they are edited. The port stays as it is typed. */
type Form = Omit<PrinterSettings, 'port'> & { port: string };

interface FormProps {
  form: Form;
  change: (changes: Partial<Form>) => void;
}

/** What this till prints with: its receipt printer, its cash drawer, the head of its receipts. */
export default function PrintingPage() {
  const { data: stored, error } = useApiData(() => tillApi.printerSettings());
  const [form, setForm] = useState<Form | null>(null);
  useEffect(() => {
    if (stored) setForm(toForm(stored));
  }, [stored]);

  if (!form) return <LoadState data={stored} error={error} />;
  return <PrinterSettingsForm form={form} setForm={setForm} />;
}

const toForm = (settings: PrinterSettings): Form => ({ ...settings, port: String(settings.port) });

function PrinterSettingsForm({
  form,
  setForm,
}: {
  form: Form;
  setForm: Dispatch<SetStateAction<Form | null>>;
}) {
  const { me } = useSession();
  const change: FormProps['change'] = (changes) =>
    setForm((shown) => (shown === null ? null : { ...shown, ...changes }));
  const validPort = isPort(form.port);
  const store = () => tillApi.savePrinterSettings({ ...form, port: Number(form.port) });

  const toast = useToast();
  const { running, refusal, run } = useActions<'save' | 'test'>();
  const save = () =>
    run('save', async () => {
      setForm(toForm(await store()));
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
      <PageHeader
        title={translate('Reçus et impression')}
        sub={translate('Imprimante ticket, tiroir-caisse et en-tête des reçus de ce poste.')}
      />
      {/* The buttons stand at the end of a long page: what they were refused follows there. */}
      {refusal && <Alert className="sticky top-2 z-10 mb-4 shadow-key">{refusal}</Alert>}
      <div className="grid items-start gap-4 lg:grid-cols-[minmax(0,1fr)_80mm]">
        <div className="grid min-w-0 gap-4">
          <PrinterCard form={form} change={change} />
          <HeaderCard form={form} change={change} />
          <div className="flex flex-wrap gap-2">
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
          </div>
        </div>
        <section className="lg:sticky lg:top-6">
          <SectionHeader title={translate('Aperçu')} />
          <ReceiptView
            receipt={sampleReceipt(me, form.header)}
            paperWidth={form.paperWidth}
            className="mx-auto"
          />
        </section>
      </div>
    </>
  );
}

function isPort(text: string): boolean {
  const port = Number(text);
  return text.trim() !== '' && Number.isInteger(port) && port >= 1 && port <= 65_535;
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
      <div className="grid gap-4 sm:grid-cols-[minmax(0,1fr)_8rem]">
        <Field
          label={translate("Adresse IP de l'imprimante")}
          hint={translate('Laissez vide pour imprimer depuis le navigateur.')}
        >
          <Input
            mono
            dir="ltr"
            autoComplete="off"
            spellCheck={false}
            placeholder="192.168.1.50"
            value={form.host ?? ''}
            onChange={({ target }) => change({ host: target.value.trim() || null })}
          />
        </Field>
        <Field label={translate('Port')} error={!isPort(form.port) && translate('De 1 à 65535.')}>
          <Input
            mono
            dir="ltr"
            inputMode="numeric"
            autoComplete="off"
            value={form.port}
            onChange={({ target }) => change({ port: target.value })}
          />
        </Field>
      </div>
      <div className="mt-4 grid gap-2">
        <p className="font-semibold text-sm">{translate('Largeur du papier')}</p>
        <ChoiceButtons
          label={translate('Largeur du papier')}
          choices={[
            { value: '80', label: <bdi dir="ltr">80 mm</bdi> },
            { value: '58', label: <bdi dir="ltr">58 mm</bdi> },
          ]}
          value={form.paperWidth === 80 ? '80' : '58'}
          onChange={(width) => change({ paperWidth: width === '80' ? 80 : 58 })}
          className="max-w-80"
        />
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
  const { pack } = useLocale();
  const { header } = form;
  const edit = (changes: Partial<PrinterSettings['header']>) => change({ header: { ...header, ...changes } });
  return (
    <Card>
      <SectionHeader
        title={translate('En-tête du reçu')}
        sub={translate('Coordonnées et identifiants imprimés en haut de chaque reçu.')}
      />
      <FormGrid>
        <Field label={translate('Adresse')} className="col-span-full">
          <Input
            dir={directionOf(header.address)}
            value={header.address ?? ''}
            onChange={({ target }) => edit({ address: target.value || null })}
          />
        </Field>
        <Field label={translate('Téléphone')}>
          <Input
            mono
            dir="ltr"
            value={header.phone ?? ''}
            onChange={({ target }) => edit({ phone: target.value || null })}
          />
        </Field>
        {sellerIdFields(pack, currentLanguage()).map(({ key, label, maxLength }) => (
          <Field key={key} label={label}>
            <Input
              mono
              dir="ltr"
              maxLength={maxLength}
              value={header.ids[key] ?? ''}
              onChange={({ target }) => edit({ ids: { ...header.ids, [key]: target.value || null } })}
            />
          </Field>
        ))}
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

/** What is typed has its own direction; the hint of an empty field has that of the page. */
function directionOf(text: string | null): 'auto' | undefined {
  return text ? 'auto' : undefined;
}
