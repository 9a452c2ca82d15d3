/*
 * Offers the granting of manager approvals as a context-wrapped engine method.
 */
import { withContext } from '../contexts.ts';
import { approveManagerAction } from './granting.ts';

export const approvalMethods = {
  approveManagerAction: withContext(approveManagerAction),
};
