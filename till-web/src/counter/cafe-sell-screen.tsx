/*
 * Fits café ordering into the shared selling screen. The screen is handed a hook that builds one
 * order controller from the order inputs and returns it together with a set of slots. Nearly all
 * the slots close over that same controller, so the banners, menu tiles, ticket lines and send bar
 * act on one order and one basket.
 */
import { KitchenAttentionBanner } from '../cafe/attention/kitchen-banner.tsx';
import { ComboRow, LineModifiersText } from '../cafe/choices/ticket-choices.tsx';
import { useReadyChime } from '../cafe/kitchen/ready-chime.ts';
import { ComboGrid, CombosChip } from '../cafe/menu/combo-grid.tsx';
import { DepletionBanner } from '../cafe/menu/depletion-banner.tsx';
import { ProductTileMenu } from '../cafe/menu/product-tile-menu.tsx';
import { SoldOutTools } from '../cafe/menu/sold-out-tools.tsx';
import { StockButtons } from '../cafe/menu/stock-buttons.tsx';
import { type OrderController, useCafeOrder } from '../cafe/order/use-cafe-order.ts';
import { ListedOrderPayment } from '../cafe/order-list/listed-order-payment.tsx';
import { CafeOrderPanel } from '../cafe/ticket/cafe-order-panel.tsx';
import { CafeOrderDone } from '../cafe/ticket/order-sent.tsx';
import { SendToKitchenBar } from '../cafe/ticket/send-to-kitchen-bar.tsx';
import { TicketSizeButtons } from '../cafe/ticket/ticket-size.tsx';
import { useCheckSlots } from '../restaurant/check/check-slots.tsx';
import type { CafeController, CafeOrderInputs, CafeSlots } from '../selling/cafe/cafe-controller.ts';
import SellScreen from '../selling/sell-screen.tsx';

/** The selling screen of a café. */
export default function CafeSellScreen() {
  return <SellScreen useCafe={useCafe} />;
}

/**
 * Passed by reference from module level, so its identity stays the same between renders. It calls
 * three hooks in a fixed order, so it must itself be called unconditionally, as a hook.
 */
function useCafe(inputs: CafeOrderInputs): CafeController {
  const cafe = useCafeOrder(inputs);
  useReadyChime();
  // The slots are built anew on each call and go through `useCheckSlots` before the screen gets
  // them. `slots` stands after the spread so that it wins over a field of that name in the
  // controller.
  return { ...cafe, slots: useCheckSlots(cafe, cafeSlots(cafe), inputs.categories) };
}

/**
 * A plain function without hooks. Ready elements stand where the controller is enough; functions
 * stand where the screen must first supply something, such as a line, its price or its own send
 * button.
 */
function cafeSlots(cafe: OrderController): CafeSlots {
  return {
    banners: (
      <div className="max-h-[30dvh] shrink-0 space-y-1.5 overflow-y-auto px-3 pt-2 empty:hidden">
        <KitchenAttentionBanner />
        <DepletionBanner items={cafe.menu?.depletion ?? []} onChanged={cafe.reloadMenu} />
      </div>
    ),
    tools: (
      <>
        <SoldOutTools cafe={cafe} />
        <StockButtons cafe={cafe} />
      </>
    ),
    combosChip: cafe.combos.length > 0 && <CombosChip cafe={cafe} />,
    combos: (disabled) => <ComboGrid cafe={cafe} disabled={disabled} />,
    tile: (product, tile) => (
      <ProductTileMenu cafe={cafe} product={product}>
        {tile}
      </ProductTileMenu>
    ),
    ticketSize: <TicketSizeButtons initial="half" empty={cafe.basket.length === 0} />,
    order: <CafeOrderPanel cafe={cafe} />,
    combo: (entry, priced) => (
      <ComboRow entry={entry} priced={priced} disabled={!cafe.mayServeTable} setBasket={cafe.setBasket} />
    ),
    lineOptions: (line) => <LineModifiersText line={line} />,
    send: (sendButton) => <SendToKitchenBar cafe={cafe} sendButton={sendButton} />,
    listedOrderPayment: (order) => <ListedOrderPayment {...order} />,
    orderDone: (order) => <CafeOrderDone order={order} />,
  };
}
