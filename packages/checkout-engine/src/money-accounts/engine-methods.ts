import { reads, writes } from '../contexts.ts';
import { listAccountMovements } from './account-ledger.ts';
import { recordAccountMovement, transferBetweenAccounts } from './account-movements.ts';
import { listMoneyAccounts, setMoneyAccount } from './money-accounts.ts';

export const moneyAccountMethods = {
  listMoneyAccounts: reads(listMoneyAccounts),
  listAccountMovements: reads(listAccountMovements),

  setMoneyAccount: writes(setMoneyAccount),
  recordAccountMovement: writes(recordAccountMovement),
  transferBetweenAccounts: writes(transferBetweenAccounts),
};
