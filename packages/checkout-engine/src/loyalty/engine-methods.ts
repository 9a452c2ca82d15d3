import { reads, writes } from '../contexts.ts';
import { ledgerBalance, listLoyaltyLedger } from './points-ledger.ts';
import { loyaltySpendable } from './redemption.ts';
import {
  getLoyaltyProgram,
  getRedemptionSettings,
  setLoyaltyProgram,
  setLoyaltyRedemption,
} from './settings.ts';

export const loyaltyMethods = {
  getLoyaltyProgram: reads(getLoyaltyProgram),
  setLoyaltyProgram: writes(setLoyaltyProgram),
  getLoyaltyRedemption: reads(getRedemptionSettings),
  setLoyaltyRedemption: writes(setLoyaltyRedemption),

  // A customer's points
  getLoyaltyBalance: reads(ledgerBalance),
  listLoyaltyLedger: reads(listLoyaltyLedger),
  loyaltySpendable: reads(loyaltySpendable),
};
