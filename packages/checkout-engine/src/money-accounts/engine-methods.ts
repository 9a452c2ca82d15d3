import { withContext, withDb } from '../contexts.ts';
import { listAccountMovements } from './account-ledger.ts';
import { recordAccountMovement, transferBetweenAccounts } from './account-movements.ts';
import { listMoneyAccounts, setMoneyAccount } from './money-accounts.ts';

export const moneyAccountMethods = {
  listMoneyAccounts: withDb(listMoneyAccounts),
  listAccountMovements: withDb(listAccountMovements),

  setMoneyAccount: withContext(setMoneyAccount),
  recordAccountMovement: withContext(recordAccountMovement),
  transferBetweenAccounts: withContext(transferBetweenAccounts),
};
