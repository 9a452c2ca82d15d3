import type { StoreHeader } from './documents.ts';

export interface Customer {
  customerId: string;
  displayName: string;
  phone: string | null;
  /** `null` allows no credit. */
  creditCeiling: string | null;
  active: boolean;
  createdAt: string;
  anonymizedAt: string | null;
}

export interface CustomerWithBalance extends Customer {
  /** What the customer owes. */
  balance: string;
  groupId?: string;
}

export interface CustomerGroup {
  groupId: string;
  name: string;
  percentOff: string | null;
  prices: readonly { productId: string; unitPrice: string }[];
  active: boolean;
  version: number;
}

export type RepaymentMethod = 'cash' | 'cheque' | 'bank_transfer' | 'mobile_money' | 'other';

export interface LedgerEntry {
  entryId: string;
  customerId: string;
  kind: 'credit_sale' | 'repayment' | 'adjustment_increase' | 'adjustment_decrease';
  amount: string;
  saleId: string | null;
  staffId: string;
  note: string | null;
  occurredAt: string;
  paymentMethod?: RepaymentMethod;
  reference?: string;
}

export interface CustomerStatement {
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  from: string;
  to: string;
  openingBalance: string;
  entries: readonly (Pick<LedgerEntry, 'entryId' | 'kind' | 'amount' | 'saleId' | 'note' | 'occurredAt'> & {
    date: string;
    /** Negative for what the customer paid. */
    signedAmount: string;
    balanceAfter: string;
    receiptNumber: string | null;
  })[];
  closingBalance: string;
  totals: {
    creditSales: string;
    repayments: string;
    adjustmentsIncrease: string;
    adjustmentsDecrease: string;
  };
  /** What is still to pay by age in days; `credit` is money held for the customer. */
  aging: {
    buckets: { d0_30: string; d31_60: string; d61_90: string; d90_plus: string; credit: string };
  };
}

export interface StatementAnswer {
  statement: CustomerStatement;
  store: StoreHeader;
  generatedAt: string;
}

export interface PrivacyPolicy {
  inactiveCustomerYears: number;
  evidenceRetentionYears: number;
  autoAnonymizeInactive: boolean;
}

export interface Supplier {
  supplierId: string;
  displayName: string;
  phone: string | null;
  active: boolean;
  createdAt: string;
}
