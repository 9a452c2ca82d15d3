import { reads, writes } from '../contexts.ts';
import {
  consumeApproval,
  consumeManagerApproval,
  resolveManagerApproval,
  resolveReturnAuthority,
} from './approvals.ts';
import { approveManagerAction } from './granting.ts';
import { checkImeiOverride, recordImeiOverride } from './imei-override.ts';

export const approvalMethods = {
  approveManagerAction: writes(approveManagerAction),

  resolveReturnAuthority: reads(resolveReturnAuthority),
  resolveManagerApproval: reads(resolveManagerApproval),
  consumeApproval: reads(consumeApproval),
  consumeManagerApproval: reads(consumeManagerApproval),

  checkImeiOverride: reads(checkImeiOverride),
  recordImeiOverride: writes(recordImeiOverride),
};
