/*
 * Lists the preparations with their stock, cost, composition and state, and lets the user edit,
 * produce or write off an expired batch. PreparationTable passes its three actions through to
 * PreparationRow, which puts the cells together from Composition and State. Editing and producing
 * are left to the parent, whereas ExpiredLoss posts the loss itself and then calls onLost to have
 * the lists refreshed. Its request keeps one id across repeated confirmations.
 */
import { useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Preparation } from '../../api/records/recipes.ts';
import { formatLongDate } from '../../format/dates.ts';
import { roundToCents } from '../../format/exact-numbers.ts';
import { currencyUnit } from '../../format/locale.ts';
import { NO_AMOUNT, withComma } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { UnitCost } from '../cost-cells.tsx';

interface RowActions {
  onEdit: (preparation: Preparation) => void;
  onProduce: (preparation: Preparation) => void;
  /**
   * Returns a promise because the write-off waits for the reload; the other two actions just open
   * something.
   */
  onLost: () => Promise<unknown>;
}

export function PreparationTable({
  preparations,
  ...actions
}: RowActions & { preparations: readonly Preparation[] }) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Préparation')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Stock')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Coût')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Composition')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('État')}</TableHeaderCell>
          <TableHeaderCell />
        </tr>
      </thead>
      <tbody>
        {preparations.map((preparation) => (
          <PreparationRow key={preparation.productId} preparation={preparation} {...actions} />
        ))}
      </tbody>
    </Table>
  );
}

function PreparationRow({
  preparation,
  onEdit,
  onProduce,
  onLost,
}: RowActions & { preparation: Preparation }) {
  // A preparation may come without a cost or an expiry, so both are read with optional chaining
  // below; a missing cost shows as NO_AMOUNT.
  const { unit, cost, expiry } = preparation;
  // Used twice: under the name on narrow screens, where the small block replaces the secondary
  // columns, and in the stock column on wider ones.
  const stock = <BaseUnitQuantity qty={preparation.onHand} unit={unit} />;
  // ExpiredLoss is keyed by the expired quantity. When a reload changes it, say from 0.500 to
  // 0.200, the component starts over, so a half-given confirmation doesn't carry over to an amount
  // the user hasn't seen.
  return (
    <TableRow>
      <TableCell>
        <bdi className="font-semibold">{localizedName(preparation)}</bdi>
        <div className="sm:hidden">
          {stock}
          <State preparation={preparation} />
        </div>
      </TableCell>
      <TableCell secondary>{stock}</TableCell>
      <TableCell secondary>{cost?.cost ? <UnitCost cost={cost} unit={unit} /> : NO_AMOUNT}</TableCell>
      <TableCell secondary>
        <Composition preparation={preparation} />
      </TableCell>
      <TableCell secondary>
        <State preparation={preparation} />
      </TableCell>
      <TableCell className="w-36 sm:w-52">
        <div className="grid gap-1.5">
          {expiry?.expired && (
            <ExpiredLoss
              key={expiry.expiredQuantity}
              preparation={preparation}
              quantity={expiry.expiredQuantity}
              onLost={onLost}
            />
          )}
          <Button wrap className="sm:whitespace-nowrap" onClick={() => onEdit(preparation)}>
            {translate('Modifier la préparation')}
          </Button>
          <Button variant="primary" disabled={preparation.needsReview} onClick={() => onProduce(preparation)}>
            {translate('Produire')}
          </Button>
        </div>
      </TableCell>
    </TableRow>
  );
}

function Composition({
  preparation: { lines, yieldQuantity, unit, batchCost },
}: {
  preparation: Preparation;
}) {
  // Components stand before the arrow and the yield after it; the arrow is mirrored for
  // right-to-left languages. Without a batchCost the bracket with the price is left out.
  return (
    <>
      {lines.map((line, place) => (
        <span key={line.ingredientId}>
          {place > 0 && ', '}
          <BaseUnitQuantity qty={line.quantity} unit={line.unit} /> <bdi>{localizedName(line)}</bdi>
        </span>
      ))}{' '}
      <span className="inline-block rtl:-scale-x-100">→</span>{' '}
      <BaseUnitQuantity qty={yieldQuantity} unit={unit} />
      {batchCost &&
        ` (${translate('{v} {currency} la fournée', { v: withComma(roundToCents(batchCost)), currency: currencyUnit() })})`}
    </>
  );
}

/**
 * The badges don't exclude one another: a preparation can need review, be due for production and
 * hold an expired batch at once. An expiry date that hasn't passed is shown too, in a neutral
 * tone.
 */
function State({ preparation: { needsReview, toProduce, expiry } }: { preparation: Preparation }) {
  return (
    <div className="flex flex-wrap gap-1 *:whitespace-normal!">
      {needsReview && <Badge tone="bad">{translate('Formule à revoir')}</Badge>}
      {toProduce && <Badge tone="warn">{translate('À produire')}</Badge>}
      {expiry && (
        <Badge tone={expiry.expired ? 'bad' : 'neutral'} className="rounded-key!">
          {translate(expiry.expired ? 'Périmé depuis le {d}' : 'À consommer avant le {d}', {
            d: formatLongDate(expiry.expiresOn),
          })}
        </Badge>
      )}
    </div>
  );
}

/** Asks twice. However often the second button is pressed after a lost answer, the batch is written off once. */
function ExpiredLoss({
  preparation: { productId, unit },
  quantity,
  onLost,
}: {
  preparation: Preparation;
  /**
   * Stays a string from the record to the request, so the till gets back the very figure it gave,
   * such as '0.500', which the button shows as 500 ml.
   */
  quantity: string;
  onLost: () => Promise<unknown>;
}) {
  const toast = useToast();
  // Nothing is sent while this is false: the first button just sets it, and the second one
  // submits.
  const [confirming, setConfirming] = useState(false);
  const { busy, submit } = useSubmitWithId({
    // Apart from the id, the content comes from the props and a fixed note, so a confirmation
    // repeated after a lost answer sends the same loss again.
    request: (requestId) => ({
      requestId,
      code: 'perime',
      note: translate('Fournée périmée'),
      lines: [{ productId, quantity }],
    }),
    // The reload is awaited before the submit counts as done, so the button stays busy until the
    // lists are fresh. If postWaste fails or its answer is lost, the reload is skipped.
    async post(loss) {
      const recorded = await recipesApi.postWaste(loss);
      await onLost();
      return recorded;
    },
    success: translate('Perte enregistrée.'),
    // Matters when the component outlives the reload, which happens if the expired quantity is
    // unchanged; the user is then asked from the start again.
    onDone: () => setConfirming(false),
    // There is no alert in the row, so the refusal appears as a toast. confirming stays true,
    // which leaves the second button ready for another try.
    onRefused: (error) => void toast(errorMessage(error), 'bad'),
    onOvertaken: onLost,
  });
  // Two buttons, not one that changes its words: the second tap of a double tap is dropped when its button has gone.
  return confirming ? (
    <Button
      key="confirm"
      variant="danger"
      size="touch"
      wrap
      className="text-sm"
      loading={busy}
      onClick={submit}
    >
      <span>
        {translate('Confirmer la perte de')} <BaseUnitQuantity qty={quantity} unit={unit} />
      </span>
    </Button>
  ) : (
    <Button key="ask" size="touch" className="text-sm" onClick={() => setConfirming(true)}>
      {translate('Déclarer la perte')}
    </Button>
  );
}
