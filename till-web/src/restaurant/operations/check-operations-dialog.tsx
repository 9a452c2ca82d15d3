/*
 * Offers the operations on a sent check and runs the chosen one in a panel. The check, the floor
 * and the state of the tables are loaded once for menu and panels alike, so a panel can often be
 * drawn as soon as it is chosen. The panels act through the shared operations, and a refused
 * operation loads everything again. The new revision then remounts the panel with empty picks.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import { sessionHas } from '../../api/session.ts';
import { currentRevisionOf } from '../../cafe/order/order-to-basket.ts';
import { tableName } from '../../cafe/service-texts.ts';
import { markTranslatable, translatedTable } from '../../language/translate.ts';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { ChangeServerDialog } from '../check/change-server-dialog.tsx';
import type { SentCheckProps } from '../check/check-props.ts';
import { CompItemPanel, UncompItemPanel } from './free-items.tsx';
import { checkLineOf } from './line-picks.ts';
import { MergeCheckPanel, MoveCheckPanel } from './move-and-merge.tsx';
import { SplitCheckPanel, TransferItemsPanel } from './transfer-and-split.tsx';
import { useCheckOperations } from './use-check-operations.ts';

const LABELS = translatedTable(
  markTranslatable({
    move: 'Déplacer vers une autre table',
    merge: 'Fusionner avec une autre addition',
    transfer: 'Transférer des articles',
    split: "Séparer l'addition",
    comp: 'Offrir un article',
    uncomp: 'Annuler un article offert',
    server: 'Changer de serveur',
  }),
);
type Operation = keyof typeof LABELS;

/**
 * Changing the server has no panel here, as it opens a dialog of its own. The other operations
 * need an entry, or the lookup by the chosen one would not type-check.
 */
const PANELS = {
  move: MoveCheckPanel,
  merge: MergeCheckPanel,
  transfer: TransferItemsPanel,
  split: SplitCheckPanel,
  comp: CompItemPanel,
  uncomp: UncompItemPanel,
};

/** One height for the menu and every panel: nothing moves when the check has loaded or a warning comes. */
const SIZE = { width: 480, height: 600 };

/** What is done with a sent check without the kitchen: first the menu, then the panel of what was chosen. */
export function CheckOperationsDialog({ onClose, ...check }: SentCheckProps & { onClose: () => void }) {
  const { cafe, table, orderId } = check;
  const [chosen, choose] = useState<Operation | null>(null);
  const { data, error, reload } = useApiData(async () => {
    // The three reads run side by side and count as one: if any fails, the panels get no data at
    // all.
    const [detail, floor, state] = await Promise.all([
      cafeApi.order(orderId),
      restaurantApi.floor(),
      restaurantApi.state(),
    ]);
    return {
      revision: detail.order.currentRevision,
      lines: currentRevisionOf(detail).lines.map(checkLineOf),
      covers: detail.order.covers ?? null,
      floor,
      state,
    };
  });
  // The reload is what brings the newest revision after a refusal. Without it the next try would
  // be made from the same outdated lines.
  const operations = useCheckOperations(check, { onClose, onRefused: reload });

  // Has to come before the panel lookup, which has no entry for the server. It also stays below
  // the hooks, which must run on every render.
  if (chosen === 'server') return <ChangeServerDialog {...check} onClose={onClose} />;
  if (chosen === null) {
    const offered: Operation[] = ['move', 'merge', 'transfer', 'split'];
    if (sessionHas(cafe.me, 'restaurant.comp')) {
      offered.push('comp');
      // Taking back an offer needs the same right as offering, and a line that was offered. The
      // lines are known only after loading, so this entry can join a menu that is already on
      // screen.
      if (data?.lines.some((line) => line.comped)) offered.push('uncomp');
    }
    if (sessionHas(cafe.me, 'restaurant.any_check')) offered.push('server');
    // The menu doesn't wait for the data and shows only a loading error. Its key differs from that
    // of the panel's dialog, so React mounts a new one when an operation is chosen.
    return (
      <Modal key="menu" title={tableName(table)} {...SIZE} onClose={onClose}>
        <div className="grid gap-2">
          {offered.map((operation) => (
            <RowButton key={operation} name={LABELS[operation]} onClick={() => choose(operation)} />
          ))}
          {error !== undefined && <LoadState data={data} error={error} />}
        </div>
      </Modal>
    );
  }

  const Panel = PANELS[chosen];
  const { busy, close } = operations;
  // While an operation is running there is no close handler, and the fieldset below is disabled
  // too, so a second operation can't be started from the panel's fields.
  return (
    <Modal title={LABELS[chosen]} {...SIZE} onClose={busy ? undefined : close}>
      <LoadState data={data} error={error} />
      {data && (
        <div className="flex min-h-full flex-col gap-2">
          <fieldset disabled={busy} className="contents">
            {/* What was picked from an earlier state of the check may have left it. */}
            <Panel key={data.revision} {...data} orderId={orderId} operations={operations} />
          </fieldset>
        </div>
      )}
    </Modal>
  );
}
