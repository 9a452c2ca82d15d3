import type { OrderDetail, OrderSale, RevisionLine } from '../../api/records/cafe.ts';
import { inOneLine } from '../../format/in-one-line.ts';
import { currencyUnitMark } from '../../format/locale.ts';
import { formatDecimal, formatQuantity } from '../../format/money.ts';
import { shortId } from '../../format/short-id.ts';
import { localizedComboTitle } from '../../language/localized-names.ts';
import { leftToRight, localizedName, translate } from '../../language/translate.ts';
import { InStockSerialPicker } from '../../serials/units-picker.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { CheckField, Field, Select } from '../../ui/forms/fields.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { modifiersText } from '../choices/ticket-choices.tsx';
import { ReasonField } from './reason-field.tsx';
import {
  countedQuantity,
  countOf,
  fullCount,
  linesOnOffer,
  needsSerials,
  type RefundDraft,
  salesForLines,
} from './refund-request.ts';

interface FormProps {
  detail: OrderDetail;
  draft: RefundDraft;
  change: (changes: Partial<RefundDraft>) => void;
}

/** What of an order comes back, and why. */
export function RefundForm(form: FormProps) {
  const { detail, draft, change } = form;
  const sales = salesForLines(detail).flatMap(({ sale }) => sale ?? []);
  const offer = linesOnOffer(detail, draft.saleId);

  function countFully(lines: readonly RevisionLine[]): void {
    const counts = Object.fromEntries(lines.map((line) => [line.input.cafeLineId, fullCount(line)]));
    change({ counts: { ...draft.counts, ...counts } });
  }

  return (
    <div className="grid gap-3">
      {sales.length > 1 && (
        <Field label={translate('Vente à rembourser')}>
          <Select
            className="h-11"
            value={offer.sale?.saleId}
            onChange={({ target }) => change({ saleId: target.value, counts: {} })}
          >
            {sales.map((sale) => (
              <option key={sale.saleId} value={sale.saleId}>
                {saleText(sale)}
              </option>
            ))}
          </Select>
        </Field>
      )}
      {/* With the focus in the reason, a long order would open at its end, below a tablet's keyboard. */}
      <Button autoFocus size="touch" onClick={() => countFully(offer.lines)}>
        {translate('Tout rembourser')}
      </Button>
      <ul className="grid gap-2">
        {[...byCombo(offer.lines)].map(([key, lines]) => (
          <li key={key} className="grid gap-2 rounded-key border border-line px-3 py-2">
            {lines[0]?.combo && (
              <div className="flex flex-wrap items-center justify-between gap-2">
                <strong>{localizedComboTitle(lines[0].combo)}</strong>
                <Button onClick={() => countFully(lines)}>{translate('Retourner la formule')}</Button>
              </div>
            )}
            {lines.map((line) => (
              <RefundLine key={line.input.cafeLineId} line={line} {...form} />
            ))}
          </li>
        ))}
      </ul>
      <ReasonField
        label={translate('Motif du remboursement')}
        value={draft.reason}
        onChange={(reason) => change({ reason })}
      />
      <p className="text-ink-soft text-sm">
        {translate(
          "Remboursé en espèces (la part payée au carnet revient d'abord sur le carnet). La cuisine reçoit les annulations.",
        )}
      </p>
    </div>
  );
}

function saleText({ addition, seq, receiptNumber, saleId, total }: OrderSale): string {
  const name = addition ? translate('Ajout {n}', { n: seq - 1 }) : translate('Vente initiale');
  const facts = `${receiptNumber ?? shortId(saleId)} · ${formatDecimal(total)} ${currencyUnitMark()}`;
  return `${name} ${translate('N°')} ${leftToRight(facts)}`;
}

/** A line on its own, or the lines of one combo, where the first of them stands. */
function byCombo(lines: readonly RevisionLine[]): Map<string, RevisionLine[]> {
  const groups = new Map<string, RevisionLine[]>();
  for (const line of lines) {
    const key = line.combo?.instanceId ?? line.input.cafeLineId;
    groups.set(key, [...(groups.get(key) ?? []), line]);
  }
  return groups;
}

function RefundLine({ line, detail, draft, change }: FormProps & { line: RevisionLine }) {
  const { cafeLineId, productId, quantity, serials } = line.input;
  const name = localizedName(line);
  const count = countOf(line, draft);
  const prepared = draft.prepared[cafeLineId] ?? detail.preparedDefault?.[cafeLineId];
  const facts = [
    `${formatQuantity(quantity)} ×`,
    leftToRight(formatDecimal(line.priced.lineGross)),
    modifiersText(line.modifiers),
  ];
  return (
    <div>
      <div className="flex items-center gap-2">
        <div className="min-w-0 grow break-words">
          <bdi className="font-semibold">{name}</bdi>
          <p className="numeric text-ink-soft text-sm">{inOneLine(facts)}</p>
        </div>
        <Stepper
          label={translate('Quantité remboursée — {name}', { name })}
          less={translate('Rembourser un de moins — {name}', { name })}
          more={translate('Rembourser un de plus — {name}', { name })}
          value={count}
          min={0}
          max={fullCount(line)}
          onChange={(now) => change({ counts: { ...draft.counts, [cafeLineId]: now } })}
        >
          {formatQuantity(countedQuantity(line, count))}
        </Stepper>
      </div>
      {needsSerials(line, count) && (
        <InStockSerialPicker
          productId={productId}
          units={serials ?? []}
          chosen={draft.serials[cafeLineId] ?? []}
          onChange={(chosen) => change({ serials: { ...draft.serials, [cafeLineId]: chosen } })}
        />
      )}
      {count > 0 && prepared !== undefined && (
        <CheckField
          aria-label={translate('Boisson déjà préparée ? — {name}', { name })}
          checked={prepared}
          onChange={({ target }) => change({ prepared: { ...draft.prepared, [cafeLineId]: target.checked } })}
        >
          {translate('Boisson déjà préparée ?')}
          <span className="block text-ink-soft text-sm">
            {prepared
              ? translate('ses ingrédients sont comptés en perte')
              : translate('ses ingrédients reviennent en stock')}
          </span>
        </CheckField>
      )}
    </div>
  );
}
