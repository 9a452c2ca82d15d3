import {
  DeviceRevokedError,
  DeviceScopeMismatchError,
  TenantIsolationError,
} from '@kavru/checkout-engine/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const deviceRefusals: readonly RefusalRow[] = [
  ...rows(403, TenantIsolationError, DeviceScopeMismatchError, DeviceRevokedError),
];
