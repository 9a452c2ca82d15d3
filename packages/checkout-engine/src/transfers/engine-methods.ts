import { withContext, withDb, withDbAndPauses } from '../contexts.ts';
import { transferSyncState } from '../shared-tills/transfer-sync-state.ts';
import { cancelTransfer, createTransfer, updateTransferDraft } from './drafts.ts';
import { validateTransferReceipt } from './receipt-check.ts';
import { markTransferClaimed, receiveTransfer } from './receipts.ts';
import { markTransferRequestClaimed } from './request-fulfilment.ts';
import { getTransferRequest, listTransferRequests } from './request-records.ts';
import { cancelTransferRequest, createTransferRequest, declineTransferRequest } from './requests.ts';
import { sendTransfer } from './sending.ts';
import { applyTransferFeed } from './transfer-feed.ts';
import { getTransfer, listTransfers } from './transfer-view.ts';

export const transferMethods = {
  getTransfer: withDb(getTransfer),
  listTransfers: withDbAndPauses(listTransfers),

  // Sending
  createTransfer: withContext(createTransfer),
  updateTransferDraft: withContext(updateTransferDraft),
  cancelTransfer: withContext(cancelTransfer),
  sendTransfer: withContext(sendTransfer),

  // Receiving
  validateTransferReceipt: withContext(validateTransferReceipt),
  markTransferClaimed: withDb(markTransferClaimed),
  receiveTransfer: withContext(receiveTransfer),

  // Asking for stock
  createTransferRequest: withContext(createTransferRequest),
  cancelTransferRequest: withContext(cancelTransferRequest),
  declineTransferRequest: withContext(declineTransferRequest),
  markTransferRequestClaimed: withDb(markTransferRequestClaimed),
  getTransferRequest: withDb(getTransferRequest),
  listTransferRequests: withDb(listTransferRequests),

  // The cloud's feed
  applyTransferFeed: withDb(applyTransferFeed),
  transferSyncState: withDb(transferSyncState),
};
