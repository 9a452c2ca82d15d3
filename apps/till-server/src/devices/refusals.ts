import { DeviceRevokedError, DeviceScopeMismatchError } from '@kavru/checkout-engine/devices/errors';
import { TenantIsolationError } from '@kavru/checkout-engine/errors';
import { type RefusalRow, rows } from '../http/refusal-rows.ts';

export const deviceRefusals: readonly RefusalRow[] = [
  ...rows(403, TenantIsolationError, DeviceScopeMismatchError, DeviceRevokedError),
];
