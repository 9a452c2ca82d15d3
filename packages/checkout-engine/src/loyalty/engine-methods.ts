import { withContext, withDb } from '../contexts.ts';
import { ledgerBalance, listLoyaltyLedger } from './points-ledger.ts';
import { loyaltySpendable } from './redemption.ts';
import {
  getLoyaltyProgram,
  getRedemptionSettings,
  setLoyaltyProgram,
  setLoyaltyRedemption,
} from './settings.ts';

export const loyaltyMethods = {
  getLoyaltyProgram: withDb(getLoyaltyProgram),
  setLoyaltyProgram: withContext(setLoyaltyProgram),
  getLoyaltyRedemption: withDb(getRedemptionSettings),
  setLoyaltyRedemption: withContext(setLoyaltyRedemption),

  // A customer's points
  getLoyaltyBalance: withDb(ledgerBalance),
  listLoyaltyLedger: withDb(listLoyaltyLedger),
  loyaltySpendable: withDb(loyaltySpendable),
};
