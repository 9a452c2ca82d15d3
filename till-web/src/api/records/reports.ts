import type { MobileMoneyProvider, ReturnReasonCode, TenderMethod } from '@kavru/domain/payment-methods';
import type { ShiftTips } from './shift.ts';

export interface DailyReport {
  businessDate: string;
  saleCount: number;
  subtotal: string;
  taxTotal: string;
  total: string;
  cashTendered: string;
  changeGiven: string;
  receivable: string;
  returnCount: number;
  refundTotal: string;
  byRate: readonly { ratePercent: string; lines: number; subtotal: string; tax: string }[];
  byMethod?: readonly {
    method: TenderMethod;
    provider?: MobileMoneyProvider;
    count: number;
    amount: string;
    points?: number;
  }[];
  mobileMoney?: { count: number; amount: string };
  loyaltyByStaff?: readonly {
    staffId: string;
    displayName: string | null;
    count: number;
    amount: string;
    points: number;
  }[];
  loyaltyRefunds?: { count: number; amount: string; points: number };
  returnsByReason: readonly {
    reasonCode: ReturnReasonCode | 'unspecified';
    count: number;
    refundTotal: string;
  }[];
  transferLossTotal: string;
  transferLosses: readonly {
    transferId: string;
    number: string;
    receiptId: string;
    productId: string;
    sku: string | null;
    nameFr: string | null;
    quantity: string;
    unitCost: string | null;
    value: string | null;
  }[];
  tips?: ShiftTips & { cashTaken: string };
}

export interface MobileMoneyRange {
  from: string;
  to: string;
  provider: MobileMoneyProvider | null;
}

export interface MobileMoneyMovement {
  postedAt: string;
  businessDate: string;
  kind: 'sale' | 'return' | 'repayment';
  documentId: string;
  number: string | null;
  provider: MobileMoneyProvider;
  reference: string;
  amount: string;
  direction: 'in' | 'out';
  staffId: string | null;
}

export interface MobileMoneyReport extends MobileMoneyRange {
  rows: readonly MobileMoneyMovement[];
  totals: readonly { provider: MobileMoneyProvider; in: string; out: string; net: string; count: number }[];
}

export interface StatementRow {
  line: number;
  date: string | null;
  amount: string;
  reference: string;
}

export interface StatementMatch extends MobileMoneyRange {
  columns: Readonly<Record<string, string | null>>;
  errors: readonly { line: number; message: string }[];
  matched: readonly { till: MobileMoneyMovement; statement: StatementRow }[];
  missing: readonly StatementRow[];
  extra: readonly MobileMoneyMovement[];
  mismatched: readonly {
    till: MobileMoneyMovement;
    statement: StatementRow;
    reason: 'amount' | 'duplicate_in_statement';
  }[];
}
