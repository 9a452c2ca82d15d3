import {
  CafeOrderClosedError,
  CustomerDisplayLanOffError,
  InvalidPhoneError,
  KdsDisabledError,
  KitchenStationCancelledError,
  KitchenStationChangedError,
  KitchenStationNotFoundError,
  KitchenStationOnScreenError,
  KitchenTicketNotFoundError,
  KitchenTicketStateError,
  KitchenTicketUndeliveredError,
} from '@kavru/checkout-engine/kitchen/errors';
import {
  KdsCardCancelledError,
  KdsCardChangedError,
  KdsCardNotReadyError,
  KdsPairingCodeInvalidError,
  KdsPairingKindError,
  KdsScreenNotFoundError,
  KdsScreenNotPendingError,
  KdsSecureRefusedError,
  KdsTicketNotFoundError,
} from '@kavru/checkout-engine/kitchen/screens/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const kitchenRefusals: readonly RefusalRow[] = [
  row(409, 'kitchen_ticket_superseded', KitchenTicketStateError, 'ticketId', 'delivery'),
  row(409, 'kitchen_station_changed', KitchenStationChangedError, 'revision'),
  ...rows(400, InvalidPhoneError),
  ...rows(404, KitchenTicketNotFoundError, KitchenStationNotFoundError),
  ...rows(409, KitchenStationOnScreenError, KitchenStationCancelledError, KitchenTicketUndeliveredError),
  ...rows(409, CafeOrderClosedError, KdsDisabledError, CustomerDisplayLanOffError),
  row(403, 'pairing_code_invalid', KdsPairingCodeInvalidError),
  ...rows(404, KdsScreenNotFoundError),
  row(404, 'not_found', KdsTicketNotFoundError),
  ...rows(409, KdsScreenNotPendingError, KdsPairingKindError, KdsSecureRefusedError),
  ...rows(409, KdsCardCancelledError, KdsCardNotReadyError),
  row(409, 'kds_card_changed', KdsCardChangedError, 'card'),
];
