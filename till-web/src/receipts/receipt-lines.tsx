import { groupReceiptComboLines, type ReceiptCombo } from '@kavru/domain/cafe/receipt-combos';
import { imeiUnverified } from '@kavru/domain/check-digits';
import type { ProductUnit, SerialKind } from '../api/records/catalogue.ts';
import type { ReceiptLine } from '../api/records/documents.ts';
import { modifierPriceText } from '../basket/options.ts';
import { serialWord } from '../basket/serials.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { formatScaled, parseScaled } from '../format/exact-numbers.ts';
import { formatDecimal, formatQuantity, formatSignedMoney } from '../format/money.ts';
import { unitAbbreviation } from '../format/units.ts';
import { withQuantitySuffix } from '../kitchen-ticket/quantity-suffix.ts';
import { localizedComboTitle } from '../language/localized-names.ts';
import { colon, localizedName, translate } from '../language/translate.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Amount, AmountRow } from './paper.tsx';

const CENTS = 2;

/** The articles of a receipt, in the order of the sale. */
export function ReceiptLines({
  lines,
  priceGroup,
}: {
  lines: readonly ReceiptLine[];
  priceGroup: string | undefined;
}) {
  return (
    <ul className="space-y-1.5">
      {groupReceiptComboLines(lines).map((entry, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a posted receipt never changes, and one article may stand twice.
        <li key={place}>
          {entry.kind === 'line' ? (
            <ReceiptLineRow line={entry.line} priceGroup={priceGroup} />
          ) : (
            <ComboEntry combo={entry.combo} members={entry.members} />
          )}
        </li>
      ))}
    </ul>
  );
}

function ReceiptLineRow({ line, priceGroup }: { line: ReceiptLine; priceGroup?: string | undefined }) {
  return (
    <>
      <p>
        <bdi>{localizedName(line)}</bdi>
        {line.adjusted && ' *'}
      </p>
      <QuantityRow line={line} />
      <ReceiptLineOptions line={line} />
      {line.serials?.map(({ serial, warrantyEndsOn }) => (
        <div key={serial}>
          <SerialRow serial={serial} kind={line.serialKind} />
          {imeiUnverified(serial, line.serialKind ?? null) && (
            <p className="ps-3">({translate('IMEI non vérifié')})</p>
          )}
          {warrantyEndsOn && (
            <p className="ps-3">
              {translate("Garantie jusqu'au {date}", { date: formatReceiptDate(warrantyEndsOn) })}
            </p>
          )}
        </div>
      ))}
      {line.listUnitPrice && priceGroup && (
        <p className="ps-3">
          {translate('tarif {name} (au lieu de {price})', {
            name: priceGroup,
            price: formatDecimal(line.listUnitPrice),
          })}
        </p>
      )}
      {line.promotion && (
        <p className="ps-3">
          {translate('promo')} <bdi>{line.promotion.name}</bdi> <Amount value={`-${line.promotion.amount}`} />
        </p>
      )}
      {line.discountAmount && (
        <p className="ps-3">
          {translate('remise')} <Amount value={`-${line.discountAmount}`} />
        </p>
      )}
    </>
  );
}

/** "1,5 kg × 12,00" and the line's total. */
export function QuantityRow({
  line,
}: {
  line: {
    quantity: string;
    unit: ProductUnit | null;
    unitLabel?: string;
    unitPrice: string;
    lineTotal: string;
  };
}) {
  return (
    <AmountRow amount={line.lineTotal} className="ps-3">
      {formatQuantity(line.quantity)} {line.unit && <bdi>{unitAbbreviation(line)}</bdi>} ×{' '}
      <Amount value={line.unitPrice} />
    </AmountRow>
  );
}

export function SerialRow({ serial, kind }: { serial: string; kind: SerialKind | undefined }) {
  return (
    <p className="ps-3">
      {serialWord(kind)}
      {colon()}
      <LeftToRight>{serial}</LeftToRight>
    </p>
  );
}

/** What was chosen for a café article, and what the kitchen was told. */
function ReceiptLineOptions({ line }: { line: Pick<ReceiptLine, 'modifiers' | 'kitchenNote'> }) {
  return (
    <>
      {line.modifiers?.map((modifier, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a posted line never changes.
        <p key={place} className="ps-3">
          {translate('dont')} <bdi>{withQuantitySuffix(localizedName(modifier), modifier)}</bdi>
          <OptionPrice modifier={modifier} />
        </p>
      ))}
      {line.kitchenNote && (
        <p className="ps-3 italic">
          <bdi>{line.kitchenNote}</bdi>
        </p>
      )}
    </>
  );
}

function OptionPrice({ modifier }: { modifier: NonNullable<ReceiptLine['modifiers']>[number] }) {
  const { priceDelta, quantity } = modifier;
  const price = priceDelta && modifierPriceText({ priceDelta, ...(quantity && { quantity }) });
  if (!price) return null;
  return (
    <>
      {' '}
      <LeftToRight>{formatSignedMoney(price)}/u</LeftToRight>
    </>
  );
}

/** A formule has one price; its articles stand below it without theirs. */
function ComboEntry({ combo, members }: { combo: ReceiptCombo; members: readonly ReceiptLine[] }) {
  const total = members.reduce((sum, member) => sum + parseScaled(member.lineTotal, CENTS), 0n);
  return (
    <>
      <AmountRow amount={formatScaled(total, CENTS)}>
        {combo.quantity !== '1' && `${combo.quantity} × `}
        {localizedComboTitle(combo)}
      </AmountRow>
      {members.map((member, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a posted formule never changes, and may hold one article twice.
        <div key={place} className="ps-3">
          <p>
            <bdi>{localizedName(member)}</bdi>
          </p>
          <ReceiptLineOptions line={member} />
        </div>
      ))}
    </>
  );
}
