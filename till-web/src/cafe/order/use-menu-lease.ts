import { useEffect, useEffectEvent, useRef } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { cloudMenuApi } from '../../api/calls/cloud-menu-api.ts';
import type { CafeMenuAnswer } from '../../api/records/cafe.ts';
import type { Answer } from '../../api/routes.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { announce } from '../../base/window-events.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { activeOptions } from '../../basket/options.ts';
import { localizedName, translate } from '../../language/translate.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';
import type { OrderMenu } from './use-order-menu.ts';

const HEARTBEAT_MS = 30_000;

/** Each window holds a lease of its own. */
const tillScreenId = newUuid();

type MenuStatus = Answer<'GET /api/cafe/cloud-menu'>['status'];

/** A new menu from the web waits while an order is being taken. Once it is applied, the ticket follows it. */
export function useMenuLease(
  { basket, setBasket, toast }: CafeOrderInputs,
  { setMenu }: OrderMenu,
  busy: boolean,
): void {
  const seen = useRef<MenuStatus>(undefined);

  const follow = useEffectEvent(
    (menu: CafeMenuAnswer, status: NonNullable<MenuStatus>, before: MenuStatus) => {
      setMenu(menu);
      const stale = staleMenuLines(basket, menu);
      if (stale.length > 0) {
        setBasket((basket) => basket.filter((line) => !stale.some(({ key }) => key === line.key)));
        const names = stale.map((line) => localizedName(line.product)).join(', ');
        toast(
          translate('Le menu a changé : {names} retiré(s) du ticket, vérifiez la commande.', { names }),
          'bad',
        );
      } else if (status.source === 'till') {
        toast(translate('Le menu café est de nouveau géré sur cette caisse.'));
      } else if (status.appliedVersion !== before?.appliedVersion) {
        toast(translate('Menu mis à jour depuis le web (version {n})', { n: status.appliedVersion ?? '' }));
      }
      announce('kavru:cloud-menu');
    },
  );

  useEffect(() => {
    async function beat(): Promise<void> {
      const { status } = await cloudMenuApi.busy(tillScreenId, busy);
      const before = seen.current;
      seen.current = status;
      if (before === undefined || !status || appliedKey(status) === appliedKey(before)) return;
      follow(await cafeApi.menu(), status, before);
    }
    // Selling goes on without a lease.
    const beatQuietly = () => void beat().catch(() => {});
    beatQuietly();
    const timer = setInterval(beatQuietly, HEARTBEAT_MS);
    return () => clearInterval(timer);
  }, [busy]);
}

function appliedKey(status: MenuStatus): string {
  return status ? `${status.appliedVersion}@${status.appliedAt ?? ''}` : 'none';
}

/** The lines with an option or a combo that the menu no longer has. What the kitchen is already making stays. */
export function staleMenuLines(basket: readonly BasketLine[], menu: CafeMenuAnswer): BasketLine[] {
  const groups = menu.groups.filter((group) => group.active);
  const options = new Set(groups.flatMap(activeOptions).map((option) => option.optionId));
  const combos = new Set(menu.combos.filter((combo) => combo.active).map((combo) => combo.comboId));
  const stale = basket.filter(
    ({ cafeLineId, modifiers = [], combo }) =>
      !cafeLineId &&
      (modifiers.some(({ optionId }) => !options.has(optionId)) || (combo && !combos.has(combo.comboId))),
  );
  // A combo that lacks one of its steps cannot be sold.
  const broken = new Set(stale.flatMap((line) => line.combo?.instanceId ?? []));
  return basket.filter((line) => stale.includes(line) || (line.combo && broken.has(line.combo.instanceId)));
}
