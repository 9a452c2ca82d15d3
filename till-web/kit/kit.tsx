import { IconCash, IconPackage, IconPrinter, IconReceipt, IconSearch } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { LanguageSwitcher } from '../src/language/language-switcher.tsx';
import { translate } from '../src/language/translate.ts';
import { BrandMark, BrandWordmark } from '../src/ui/brand-logo.tsx';
import { Button } from '../src/ui/button.tsx';
import { DateField } from '../src/ui/date-field.tsx';
import { Drawer, Modal } from '../src/ui/dialogs.tsx';
import { CheckField, Field, FileButton, Input, Select, TextArea } from '../src/ui/fields.tsx';
import { Card, HelpLink, PageHeader, SectionHeader } from '../src/ui/headers.tsx';
import { Money } from '../src/ui/money.tsx';
import { Alert, Badge, EmptyState, Loading } from '../src/ui/notices.tsx';
import { usePrintArea } from '../src/ui/print-area.ts';
import { Table, TableCell, TableHeaderCell, TableRow } from '../src/ui/table.tsx';
import { LineTag } from '../src/ui/tags.tsx';
import { useToast } from '../src/ui/toasts.tsx';
import { useSubmit } from '../src/ui/use-submit.ts';

export function Kit() {
  return (
    <div className="flex h-full">
      <nav className="hidden w-58 shrink-0 flex-col bg-night p-4 text-on-night md:flex">
        <BrandWordmark />
        <p className="mt-1 text-on-night-soft text-sm">Épicerie Atlas</p>
        <a
          href="#/"
          className="mt-6 rounded-key border-brand border-s-4 bg-night-raised px-3 py-3 font-semibold"
        >
          {translate('Caisse')}
        </a>
        <a href="#/ventes" className="rounded-key px-3 py-3 text-on-night-soft">
          {translate('Ventes et retours')}
        </a>
      </nav>
      <main className="min-w-0 grow overflow-y-auto p-4">
        <PageHeader
          title={translate('Caisse')}
          sub="Épicerie Atlas"
          actions={
            <>
              <LanguageSwitcher />
              <Button variant="primary">{translate('Enregistrer')}</Button>
            </>
          }
        />
        <div className="grid grid-cols-1 gap-4 lg:grid-cols-[minmax(0,1fr)_400px]">
          <div className="grid grid-cols-1 content-start gap-4">
            <Buttons />
            <Fields />
            <Notices />
            <Lists />
          </div>
          <div className="grid grid-cols-1 content-start gap-4">
            <Ticket />
            <Receipt />
          </div>
        </div>
      </main>
    </div>
  );
}

function Buttons() {
  return (
    <Card>
      <SectionHeader title="Button" action={<HelpLink topic="vendre" />} />
      <div className="flex flex-wrap items-center gap-2">
        <Button variant="primary">{translate('Encaisser')}</Button>
        <Button>{translate('Mettre en attente')}</Button>
        <Button variant="ghost">{translate('Annuler')}</Button>
        <Button variant="danger">{translate('Supprimer')}</Button>
        <Button variant="navy">{translate('Ouvrir la caisse')}</Button>
        <Button loading>{translate('Enregistrer')}</Button>
        <Button disabled>{translate('Enregistrer')}</Button>
      </div>
      <div className="mt-3 flex flex-wrap items-center gap-2">
        <Button size="sm">sm</Button>
        <Button size="md">md</Button>
        <Button size="lg">lg</Button>
        <Button size="touch">touch</Button>
        <Button size="key">7</Button>
        <Button size="xl" variant="primary">
          xl
        </Button>
      </div>
    </Card>
  );
}

function Fields() {
  const [date, setDate] = useState('2025-02-05');
  const [unit, setUnit] = useState('carton');
  return (
    <Card>
      <SectionHeader title="Field" sub={translate('Facultatif')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label={translate('Montant reçu')} hint={translate('Vide = encaissement immédiat.')}>
          <Input mono inputMode="decimal" defaultValue="1200,50" />
        </Field>
        <Field label={translate('Code-barres')}>
          <Input aria-invalid placeholder="611…" />
        </Field>
        <Field label={translate('Échéance')}>
          <DateField value={date} onChange={setDate} />
        </Field>
        <Field label={translate('Unité')}>
          <Select value={unit} onChange={(event) => setUnit(event.target.value)}>
            <option value="piece">{translate('pce')}</option>
            <option value="kg">{translate('kg')}</option>
          </Select>
        </Field>
        <Field label={translate('Note pour la cuisine')} className="sm:col-span-2">
          <TextArea />
        </Field>
        <CheckField defaultChecked>
          {translate("Ouvrir le tiroir-caisse lors d'un paiement en espèces")}
        </CheckField>
        <FileButton onFile={() => {}}>{translate('Photo')}</FileButton>
      </div>
    </Card>
  );
}

function Notices() {
  const toast = useToast();
  const [modal, setModal] = useState(false);
  const [drawer, setDrawer] = useState(false);
  return (
    <Card className="grid gap-3">
      <div className="flex flex-wrap gap-2">
        <Badge>{translate('Brouillon')}</Badge>
        <Badge tone="brand" dot>
          {translate('{n} à envoyer', { n: 3 })}
        </Badge>
        <Badge tone="ok" dot>
          {translate('Synchronisé')}
        </Badge>
        <Badge tone="warn">{translate('Hors ligne')}</Badge>
        <Badge tone="bad">{translate('Échec')}</Badge>
        <LineTag>{translate('promo')}</LineTag>
      </div>
      <Alert>
        {translate(
          "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau. La vente est bien enregistrée.",
        )}
      </Alert>
      <Alert tone="warn">{translate('Plafond de crédit du client dépassé.')}</Alert>
      <Alert tone="ok">{translate('Échange enregistré')}</Alert>
      <Alert tone="brand">{translate('Paniers en attente')}</Alert>
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => toast(translate('Avoir imprimé'))}>Toast ok</Button>
        <Button onClick={() => toast(translate('Le paiement ne couvre pas le total.'), 'bad')}>
          Toast bad
        </Button>
        <Button onClick={() => setModal(true)}>Modal</Button>
        <Button onClick={() => setDrawer(true)}>Drawer</Button>
      </div>
      {modal && <ExampleModal onClose={() => setModal(false)} />}
      {drawer && <ExampleDrawer onClose={() => setDrawer(false)} />}
    </Card>
  );
}

function ExampleModal({ onClose }: { onClose: () => void }) {
  const { busy, refusal, submit } = useSubmit(
    async () => {
      await new Promise((resolve) => setTimeout(resolve, 800));
      throw new Error('refused');
    },
    { onDone: onClose },
  );
  return (
    <Modal title={translate("Entrée d'espèces")} onClose={busy ? undefined : onClose}>
      <form onSubmit={submit} className="grid gap-4">
        {refusal && <Alert>{refusal}</Alert>}
        <Field label={translate('Montant reçu')}>
          <Input mono inputMode="decimal" />
        </Field>
        <div className="flex justify-end gap-2">
          <Button size="touch" onClick={onClose}>
            {translate('Annuler')}
          </Button>
          <Button size="touch" variant="primary" type="submit" loading={busy}>
            {translate('Valider')}
          </Button>
        </div>
      </form>
    </Modal>
  );
}

function ExampleDrawer({ onClose }: { onClose: () => void }) {
  const [modal, setModal] = useState(false);
  return (
    <Drawer
      title="T-000123"
      sub={translate('Ventes et retours')}
      onClose={onClose}
      footer={
        <Button size="touch" variant="danger" onClick={() => setModal(true)}>
          {translate('Rembourser')}
        </Button>
      }
    >
      <EmptyState icon={<IconReceipt size={28} />} title={translate('Aucun résultat')} />
      {modal && <ExampleModal onClose={() => setModal(false)} />}
    </Drawer>
  );
}

function Lists() {
  const [open, setOpen] = useState('T-000122');
  return (
    <Card className="p-0">
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('N° de ticket')}</TableHeaderCell>
            <TableHeaderCell>{translate('Client')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Total TTC')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {['T-000123', 'T-000122', 'T-000121'].map((number) => (
            <TableRow key={number} label={number} active={number === open} onClick={() => setOpen(number)}>
              <TableCell mono>{number}</TableCell>
              <TableCell>Salma El Idrissi</TableCell>
              <TableCell right>
                <Money value="1248.50" />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      <Loading />
      <EmptyState
        icon={<IconPackage size={28} />}
        title={translate('Aucun ticket')}
        sub={translate('Choisissez une autre addition.')}
        action={<Button>{translate('Rechercher un produit')}</Button>}
      />
    </Card>
  );
}

/** A ticket as the selling screen will show it, to judge sizes and weights together. */
function Ticket() {
  return (
    <aside className="flex flex-col self-start rounded-panel border border-line bg-paper">
      <div className="flex items-center justify-between border-line border-b px-4 py-3">
        <h2 className="flex items-center gap-2 font-bold text-lg">
          <BrandMark className="size-6" /> {translate('Ticket')}
        </h2>
        <Button variant="ghost" size="touch" aria-label={translate('Imprimer le bon')}>
          <IconPrinter size={20} />
        </Button>
      </div>
      <ul className="divide-y divide-line">
        {[
          ['3', 'Thé vert Menara 250 g', '36.00'],
          ['1', 'Huile d’olive extra vierge Oued Souss 1 L', '12.51'],
        ].map(([count, name, total]) => (
          <li key={name} className="flex items-center gap-3 px-4 py-3">
            <span className="numeric grid size-9 shrink-0 place-items-center rounded-key bg-counter font-bold">
              {count}
            </span>
            <span className="min-w-0 grow">
              {name} <LineTag>{translate('promo')}</LineTag>
            </span>
            <Money value={total} currency={false} className="font-semibold" />
          </li>
        ))}
      </ul>
      <div className="border-line border-t bg-paper-dim px-4 py-3">
        <p className="flex justify-between text-ink-soft text-sm">
          {translate('TVA')} <Money value="8.08" currency={false} />
        </p>
        <p className="flex items-baseline justify-between gap-3">
          <span className="font-semibold">{translate('Total TTC')}</span>
          <Money value="48.51" className="font-bold text-amount" />
        </p>
      </div>
      <div className="flex gap-2 p-3">
        <Button size="xl" aria-label={translate('Rechercher un produit')} className="px-4">
          <IconSearch size={22} />
        </Button>
        <Button size="xl" variant="primary" className="min-w-0 grow px-3 sm:text-xl">
          <IconCash size={24} /> {translate('Encaisser')} <Money value="48.51" currency={false} />
        </Button>
      </div>
    </aside>
  );
}

/** What the browser prints from this page. */
function Receipt() {
  const paper = useRef<HTMLDivElement>(null);
  usePrintArea(paper, { rollMm: 80 });
  return (
    <div ref={paper} className="torn-edge w-72 justify-self-center bg-paper p-4 text-center text-sm">
      {translate('Merci de votre visite !')}
    </div>
  );
}
