import { reads, readsWithPauses, writes } from '../contexts.ts';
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
  getTransfer: reads(getTransfer),
  listTransfers: readsWithPauses(listTransfers),

  // Sending
  createTransfer: writes(createTransfer),
  updateTransferDraft: writes(updateTransferDraft),
  cancelTransfer: writes(cancelTransfer),
  sendTransfer: writes(sendTransfer),

  // Receiving
  validateTransferReceipt: writes(validateTransferReceipt),
  markTransferClaimed: reads(markTransferClaimed),
  receiveTransfer: writes(receiveTransfer),

  // Asking for stock
  createTransferRequest: writes(createTransferRequest),
  cancelTransferRequest: writes(cancelTransferRequest),
  declineTransferRequest: writes(declineTransferRequest),
  markTransferRequestClaimed: reads(markTransferRequestClaimed),
  getTransferRequest: reads(getTransferRequest),
  listTransferRequests: reads(listTransferRequests),

  // The cloud's feed
  applyTransferFeed: reads(applyTransferFeed),
  transferSyncState: reads(transferSyncState),
};
