/*
 * Derives the shapes of returns, exchanges and approvals from both sides of their routes, the body
 * asked and the answer given.
 */
import type { Answer, Body, Item } from '../routes.ts';

export type ReturnRequest = Body<'POST /api/returns'>;
export type ReturnLineRequest = Item<ReturnRequest['lines']>;
/**
 * Leaves the credit note out; `returnSale` adds it back with the `CreditNote` type of the
 * documents.
 */
export type PostedReturn = Omit<Answer<'POST /api/returns'>, 'creditNote'>;

export type ExchangeQuoteRequest = Body<'POST /api/exchanges/quote'>;
export type ExchangeQuote = Answer<'POST /api/exchanges/quote'>;
export type ExchangeAmounts = Pick<ExchangeQuote, 'refundTotal' | 'newTotal' | 'netDue' | 'netRefund'>;
export type ExchangeRequest = Body<'POST /api/exchanges'>;
export type ExchangeAnswer = Answer<'POST /api/exchanges'>;

/** A manager's word for exactly this request. */
export type ApprovalRequest = Body<'POST /api/approvals'>;
export type ManagerApprovalRequest = Body<'POST /api/approvals/manager'>;
/**
 * Only the fields that identify the approver, without what is approved.
 */
export type Approver = Pick<ApprovalRequest, 'approverStaffId' | 'pin' | 'totpCode'>;
