import { reads, writes } from '../contexts.ts';
import { purgeNotifyData } from '../order-book/ready-notices.ts';
import { handOverCafeOrder, setCafeOrderNotifyPhone } from './counter/hand-over.ts';
import { kitchenStatusOf } from './counter/kitchen-status.ts';
import { dueNotifications, notificationToSend, recordNotificationResult } from './counter/notices.ts';
import { kitchenTotals } from './counter/open-work.ts';
import { tillAcknowledgeStation, tillMarkStationReady } from './counter/paper-cards.ts';
import { kdsReadyBoard, kitchenReadyOrders } from './counter/ready-board.ts';
import {
  expandKitchenFallbackCards,
  kdsStationActivity,
  listScreenFallbackCandidates,
  markKitchenFallbackInTx,
} from './routing/paper-fallback.ts';
import {
  getCustomerDisplayLan,
  getKdsSetting,
  kdsListenerWanted,
  setCustomerDisplayLan,
  setKdsSetting,
} from './routing/screen-settings.ts';
import { effectiveKitchenRoute, listKdsStationRoutes, setKdsStationRoute } from './routing/station-routes.ts';
import { listKitchenAttention } from './tickets/attention.ts';
import {
  actionableKitchenTicket,
  confirmKitchenTicket,
  recordKitchenTicketDelivery,
  showKitchenTicket,
} from './tickets/ticket-delivery.ts';
import { loadTicket } from './tickets/ticket-record.ts';

export const kitchenMethods = {
  getKitchenTicket: reads(loadTicket),
  actionableKitchenTicket: reads(actionableKitchenTicket),
  recordKitchenTicketDeliveryInTx: reads(recordKitchenTicketDelivery),
  confirmKitchenTicket: writes(confirmKitchenTicket),
  showKitchenTicket: writes(showKitchenTicket),
  listKitchenAttention: reads(listKitchenAttention),

  getKdsSetting: reads(getKdsSetting),
  setKdsSetting: writes(setKdsSetting),
  getCustomerDisplayLan: reads(getCustomerDisplayLan),
  setCustomerDisplayLan: writes(setCustomerDisplayLan),
  kdsListenerWanted: reads(kdsListenerWanted),
  listKdsStationRoutes: reads(listKdsStationRoutes),
  effectiveKitchenRoute: reads(effectiveKitchenRoute),
  setKdsStationRoute: writes(setKdsStationRoute),

  listScreenFallbackCandidates: reads(listScreenFallbackCandidates),
  expandKitchenFallbackCards: reads(expandKitchenFallbackCards),
  markKitchenFallbackInTx: writes(markKitchenFallbackInTx),
  kdsStationActivity: reads(kdsStationActivity),

  kitchenStatusOf: reads(kitchenStatusOf),
  kitchenTotals: reads(kitchenTotals),
  kitchenReadyOrders: reads(kitchenReadyOrders),
  kdsReadyBoard: reads(kdsReadyBoard),
  tillAcknowledgeStation: writes(tillAcknowledgeStation),
  tillMarkStationReady: writes(tillMarkStationReady),
  handOverCafeOrder: writes(handOverCafeOrder),
  setCafeOrderNotifyPhone: writes(setCafeOrderNotifyPhone),

  dueNotifications: reads(dueNotifications),
  notificationToSend: reads(notificationToSend),
  recordNotificationResult: reads(recordNotificationResult),
  purgeNotifyData: reads(purgeNotifyData),
};
