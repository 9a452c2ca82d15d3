import { CafePackDisabledError } from '@kavru/checkout-engine/cafe/pack-switch';
import {
  CafeHubHasSecondariesError,
  CafeTillIsHubError,
  CafeTillIsSecondaryError,
  CafeTillLimitError,
  CafeTillRefusedError,
} from '@kavru/checkout-engine/cafe/till-errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const cafeRefusals: readonly RefusalRow[] = [
  row(409, 'cafe_hub_has_secondaries', CafeHubHasSecondariesError, 'tills'),
  row(409, 'till_refused', CafeTillRefusedError, 'reason'),
  ...rows(409, CafePackDisabledError, CafeTillLimitError, CafeTillIsSecondaryError, CafeTillIsHubError),
];
