import { writes } from '../contexts.ts';
import { approveManagerAction } from './granting.ts';

export const approvalMethods = {
  approveManagerAction: writes(approveManagerAction),
};
