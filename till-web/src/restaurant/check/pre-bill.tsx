/*
 * Shows the bill of a table as a paper slip in a dialog, with a button to print it from the
 * browser. PreBillDialog owns the ref to the slip and gives it to both the view and the print
 * button, so the button can reach the very element on show. The view runs from the header through
 * the items to the total, and Adjustment adds a row between them when they differ. Amounts come as
 * decimal strings and are shown as given; only that difference is calculated here.
 */
import { useRef } from 'react';
import type { PreBill } from '../../api/records/restaurant.ts';
import { modifiersText } from '../../cafe/choices/ticket-choices.tsx';
import { checkNumber, coversText, dotted, tableName } from '../../cafe/service-texts.ts';
import { currencySignMark } from '../../format/locale.ts';
import { formatDecimal, formatQuantity, fromMinorUnits, toMinorUnits } from '../../format/money.ts';
import { localizedComboTitle } from '../../language/localized-names.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { AmountRow, Paper, PaperTray, Rule } from '../../receipts/paper.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { PrintButton } from '../../ui/buttons/print-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import type { PaperRef } from '../../ui/print-area.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';

/** The bill of a table on a till without a receipt printer. */
export function PreBillDialog({ bill, onClose }: { bill: PreBill; onClose: () => void }) {
  const paper = useRef<HTMLElement>(null);
  return (
    <Modal
      title={translate('Addition')}
      sub={translate(
        "Aucune imprimante ticket : présentez l'addition à l'écran ou imprimez-la depuis le navigateur.",
      )}
      onClose={onClose}
      footer={
        <>
          <Button size="touch" variant="ghost" onClick={onClose}>
            {translate('Fermer')}
          </Button>
          <PrintButton paper={paper} size="touch" variant="primary">
            {translate("Imprimer l'addition")}
          </PrintButton>
        </>
      }
    >
      <PaperTray className="">
        <PreBillView ref={paper} bill={bill} />
      </PaperTray>
    </Modal>
  );
}

/**
 * Store name, server and share per person are left out when the bill has none. The check is headed
 * by `orderRef` if there is one, otherwise by `orderNumber`. Item names sit in `bdi` so that an
 * Arabic name does not reorder the quantity and the sign beside it.
 */
function PreBillView({ ref, bill }: { ref: PaperRef; bill: PreBill }) {
  return (
    <Paper ref={ref} label={translate('Addition')}>
      <header className="text-center">
        {bill.storeName && <bdi className="block font-bold text-base">{bill.storeName}</bdi>}
        <p className="font-bold text-lg">{translate('ADDITION')}</p>
        <p className="font-bold">{dotted(tableName({ label: bill.table }), coversText(bill.covers))}</p>
        {bill.server && <p>{translate('Serveur : {name}', { name: bill.server })}</p>}
        <p>
          {checkNumber(bill.orderRef ?? String(bill.orderNumber))} ·{' '}
          <LeftToRight>{`${bill.date} ${bill.time}`}</LeftToRight>
        </p>
      </header>
      <Rule />
      {bill.items.map((item, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a printed bill never move.
        <div key={place}>
          <AmountRow amount={item.amount}>
            {formatQuantity(item.quantity)} × <bdi>{localizedName(item)}</bdi>
            {item.offert && ` (${translate('offert')})`}
          </AmountRow>
          {item.combo && <p className="ps-4">{localizedComboTitle(item.combo)}</p>}
          {item.modifiers.length > 0 && <p className="ps-4">{modifiersText(item.modifiers)}</p>}
        </div>
      ))}
      <Rule />
      <Adjustment bill={bill} />
      <Sum label={translate('TOTAL')} amount={bill.total} className="font-bold text-lg" />
      {bill.perPerson && <Sum label={translate('Par personne')} amount={bill.perPerson} />}
      <p className="mt-3 text-center">{translate("Ce document n'est pas un ticket de caisse")}</p>
    </Paper>
  );
}

/** Without it the lines of a bill with a promotion, or with taxes on top, would not add up to its total. */
function Adjustment({ bill }: { bill: PreBill }) {
  // Subtracted as bigint minor units, which keeps the difference exact where floating-point
  // numbers could be off by a fraction. A total of 198.00 over lines of 220.00 gives the
  // equivalent of −22.00.
  const units = toMinorUnits(bill.total) - toMinorUnits(bill.linesTotal);
  // The literal has to be `0n`: a bigint is never strictly equal to the number 0, and the row
  // would then appear with a zero amount.
  if (units === 0n) return null;
  // The sign alone picks the label: below zero the guests pay less than the lines, above zero they
  // pay more.
  return <Sum label={translate(units < 0n ? 'Remise' : 'TVA')} amount={fromMinorUnits(units)} />;
}

/**
 * Amount and currency sign form one string inside LeftToRight, so they keep their order on a page
 * that reads from right to left.
 */
function Sum({ label, amount, className = '' }: { label: string; amount: string; className?: string }) {
  return (
    <p className={`flex justify-between gap-2 ${className}`}>
      {label} <LeftToRight>{`${formatDecimal(amount)} ${currencySignMark()}`}</LeftToRight>
    </p>
  );
}
