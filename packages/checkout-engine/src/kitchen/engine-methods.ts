import { withContext, withDb } from '../contexts.ts';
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
  getKitchenTicket: withDb(loadTicket),
  actionableKitchenTicket: withDb(actionableKitchenTicket),
  recordKitchenTicketDeliveryInTx: withDb(recordKitchenTicketDelivery),
  confirmKitchenTicket: withContext(confirmKitchenTicket),
  showKitchenTicket: withContext(showKitchenTicket),
  listKitchenAttention: withDb(listKitchenAttention),

  getKdsSetting: withDb(getKdsSetting),
  setKdsSetting: withContext(setKdsSetting),
  getCustomerDisplayLan: withDb(getCustomerDisplayLan),
  setCustomerDisplayLan: withContext(setCustomerDisplayLan),
  kdsListenerWanted: withDb(kdsListenerWanted),
  listKdsStationRoutes: withDb(listKdsStationRoutes),
  effectiveKitchenRoute: withDb(effectiveKitchenRoute),
  setKdsStationRoute: withContext(setKdsStationRoute),

  listScreenFallbackCandidates: withDb(listScreenFallbackCandidates),
  expandKitchenFallbackCards: withDb(expandKitchenFallbackCards),
  markKitchenFallbackInTx: withContext(markKitchenFallbackInTx),
  kdsStationActivity: withDb(kdsStationActivity),

  kitchenStatusOf: withDb(kitchenStatusOf),
  kitchenTotals: withDb(kitchenTotals),
  kitchenReadyOrders: withDb(kitchenReadyOrders),
  kdsReadyBoard: withDb(kdsReadyBoard),
  tillAcknowledgeStation: withContext(tillAcknowledgeStation),
  tillMarkStationReady: withContext(tillMarkStationReady),
  handOverCafeOrder: withContext(handOverCafeOrder),
  setCafeOrderNotifyPhone: withContext(setCafeOrderNotifyPhone),

  dueNotifications: withDb(dueNotifications),
  notificationToSend: withDb(notificationToSend),
  recordNotificationResult: withDb(recordNotificationResult),
  purgeNotifyData: withDb(purgeNotifyData),
};
