/*
 * Draws the interface's parts in their variants and states, with sample values written into the
 * code. `Parts` lays six sections out in two columns, and those that can be tried keep their own
 * state, so one does not disturb another. The one form that can be sent, in `ExampleModal`,
 * reaches no API: it waits and then fails. `Notices` opens that modal directly and also opens the
 * drawer, which can show the same modal from inside.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { IconPackage, IconReceipt } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { translate } from '../src/language/translate.ts';
import { BrandWordmark } from '../src/ui/brand-logo.tsx';
import { Button } from '../src/ui/buttons/button.tsx';
import { RowButton } from '../src/ui/buttons/row-button.tsx';
import { ToggleButton } from '../src/ui/buttons/toggle-button.tsx';
import { Drawer, Modal } from '../src/ui/dialogs/dialogs.tsx';
import { ActionForm } from '../src/ui/forms/action-form.tsx';
import { AmountField } from '../src/ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../src/ui/forms/choice-buttons.tsx';
import { DateField } from '../src/ui/forms/date-field.tsx';
import { CheckField, Field, FileButton, FormGrid, Select, TextArea } from '../src/ui/forms/fields.tsx';
import { Card, HelpLink, PageHeader, SectionHeader } from '../src/ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../src/ui/lists/table.tsx';
import { Alert, Badge, EmptyState, Loading } from '../src/ui/notices.tsx';
import { usePrintArea } from '../src/ui/print-area.ts';
import { useSubmit } from '../src/ui/sending/use-submit.ts';
import { useToast } from '../src/ui/toasts.tsx';
import { FigureRow } from '../src/ui/values/figures.tsx';
import { Money } from '../src/ui/values/money.tsx';
import { LineTag } from '../src/ui/values/tags.tsx';

/** The parts that every page is built of, each as it looks in use. */
export function Parts() {
  // Each column is a grid of its own, so a tall section pushes down only what is below it and not
  // its neighbour. On a narrow screen the columns become one, the left one first.
  return (
    <>
      <PageHeader title={<BrandWordmark />} />
      <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
        <div className="grid grid-cols-1 content-start gap-4">
          <Buttons />
          <Choices />
          <Fields />
        </div>
        <div className="grid grid-cols-1 content-start gap-4">
          <Notices />
          <Lists />
          <Receipt />
        </div>
      </div>
    </>
  );
}

/**
 * The first row goes through the variants, then the busy and the disabled state; the second goes
 * through the sizes. The buttons have no click handler, so pressing one starts nothing.
 */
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

function Choices() {
  // Belongs to this sample alone: picking Arabic here leaves the language of the page as it is.
  const [language, setLanguage] = useState('fr');
  // One flag for both buttons, the second reading it reversed, so exactly one is pressed. A click
  // on the pressed one sets the value it already has and changes nothing.
  const [card, setCard] = useState(true);
  return (
    <Card className="grid gap-3">
      <ChoiceButtons
        label={translate('Langue')}
        choices={[
          { value: 'fr', label: 'Français' },
          { value: 'ar', label: 'العربية' },
        ]}
        value={language}
        onChange={setLanguage}
      />
      <div className="flex gap-2">
        <ToggleButton pressed={card} onClick={() => setCard(true)}>
          {translate('Carte (TPE)')}
        </ToggleButton>
        <ToggleButton pressed={!card} onClick={() => setCard(false)}>
          {translate('Chèque')}
        </ToggleButton>
      </div>
      <RowButton name="T-000123" sub="Salma El Idrissi" end={<Money value="1248.50" />} />
    </Card>
  );
}

/**
 * Amount, quantity, date and unit are controlled: they show the state held here and report changes
 * to it. The text area and the check box are given no value to follow, so what is entered there is
 * not kept in this component, and a chosen file is dropped.
 */
function Fields() {
  const [date, setDate] = useState('2025-02-05');
  // Kept as typed, with a decimal comma. `Number('1200,50')` would be `NaN`, so such text has to
  // be converted before it is used in a sum.
  const [amount, setAmount] = useState('1200,50');
  // Has four decimals. Its field is given `QUANTITY_SCALE`, where the amount's field is left with
  // its default.
  const [quantity, setQuantity] = useState('0,7505');
  // Has to equal the `value` of one of the options, or the list could not show it as chosen.
  const [unit, setUnit] = useState('kg');
  return (
    <Card>
      <SectionHeader title="Field" sub={translate('Facultatif')} />
      <FormGrid>
        <AmountField
          label={translate('Montant reçu')}
          hint={translate('Vide = encaissement immédiat.')}
          value={amount}
          onChange={setAmount}
        />
        <AmountField
          label={translate('Quantité')}
          scale={QUANTITY_SCALE}
          value={quantity}
          onChange={setQuantity}
        />
        <Field label={translate('Échéance')}>
          <DateField value={date} onChange={setDate} />
        </Field>
        <Field label={translate('Unité')}>
          <Select value={unit} onChange={(event) => setUnit(event.target.value)}>
            <option value="piece">{translate('pce')}</option>
            <option value="kg">{translate('kg')}</option>
          </Select>
        </Field>
        <Field label={translate('Note pour la cuisine')} className="col-span-full">
          <TextArea />
        </Field>
        <CheckField defaultChecked>
          {translate("Ouvrir le tiroir-caisse lors d'un paiement en espèces")}
        </CheckField>
        <FileButton onFile={() => {}}>{translate('Photo')}</FileButton>
      </FormGrid>
    </Card>
  );
}

/**
 * Modal and drawer are built when their flag turns true and taken away when it turns false. Each
 * opening therefore starts afresh, with an empty amount and no refusal from the time before.
 */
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

/**
 * A form whose sending always fails, so both the busy state and a refusal can be looked at.
 * `useSubmit` holds that state, and the spread hands it whole to `ActionForm`.
 */
function ExampleModal({ onClose }: { onClose: () => void }) {
  const [amount, setAmount] = useState('');
  const form = useSubmit(
    async () => {
      // Keeps the form busy for 0.8 seconds; without the wait the refusal would come at once.
      await new Promise((resolve) => setTimeout(resolve, 800));
      throw new Error('refused');
    },
    { onDone: onClose },
  );
  // While it is busy the modal gets no `onClose`, so it has nothing to call for closing in the
  // middle of sending.
  return (
    <Modal title={translate("Entrée d'espèces")} onClose={form.busy ? undefined : onClose}>
      <ActionForm {...form} action={translate('Enregistrer')}>
        <AmountField label={translate('Montant reçu')} value={amount} onChange={setAmount} />
      </ActionForm>
    </Modal>
  );
}

/**
 * Shows a modal on top of a drawer. The modal's flag lives in here, so closing the modal leaves
 * the drawer open, while closing the drawer takes both away.
 */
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
  // Begins with the middle row, so the active look stands between two plain ones. A click moves it
  // to another row; a second click on the same row does not take it off.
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
      <dl className="px-4">
        <FigureRow label={translate('TVA')}>
          <Money value="8.08" />
        </FigureRow>
      </dl>
      <EmptyState
        icon={<IconPackage size={28} />}
        title={translate('Aucun ticket')}
        sub={translate('Choisissez une autre addition.')}
        action={<Button>{translate('Rechercher un produit')}</Button>}
      />
    </Card>
  );
}

/** What the browser prints from this page. */
function Receipt() {
  // Null until React has put the `div` into the page, which is why the hook is given the ref
  // itself and not the element.
  const paper = useRef<HTMLDivElement>(null);
  usePrintArea(paper, { rollMm: 80 });
  return (
    <div ref={paper} className="torn-edge w-72 justify-self-center bg-paper p-4 text-center text-sm">
      {translate('Merci de votre visite !')}
    </div>
  );
}
