import { TRANSFER_LINES_MAX } from '@kavru/domain/input-limits';
import {
  type DraftBody,
  type Transfer,
  type TransferRequest,
  type TransfersOverview,
  transfersApi,
} from '../api/calls/transfers-api.ts';
import type { Product } from '../api/records/catalogue.ts';
import { newUuid } from '../base/new-uuid.ts';
import { decimalForField, isZeroDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { productToSend, quantityToSend } from '../purchasing/typed-goods.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { closeToSee } from '../ui/sending/recorded-earlier.ts';
import { tillsOf } from './places.ts';

/** What an editor begins with: a saved draft, the request that it answers, or nothing. */
export interface DraftOrigin {
  draft?: Transfer;
  request?: TransferRequest;
}

/** This till, and where it can send to. */
export type Sender = Pick<TransfersOverview, 'destinations' | 'outletId' | 'registerId'>;

export interface DraftLine {
  key: string;
  productId: string;
  quantity: string;
  lotId: string | null;
  lotNumber: string | null;
  serials: readonly string[];
}

export interface TypedTransfer {
  toOutletId: string;
  /** Empty for every till of the outlet. */
  toRegisterId: string;
  lines: readonly DraftLine[];
  note: string;
}

/** What belongs to one product, and goes when another is chosen. */
export const NO_LOT_OR_UNITS = { lotId: null, lotNumber: null, serials: [] } as const;

export function emptyTransferLine(): DraftLine {
  return { ...NO_LOT_OR_UNITS, key: newUuid(), productId: '', quantity: '' };
}

/** Never this till, and a revoked one only for the draft that is addressed to it already. */
export function tillChoices(sender: Sender, outletId: string, { draft }: DraftOrigin) {
  return tillsOf(sender.destinations, outletId).filter(
    ({ registerId, revoked }) =>
      registerId !== sender.registerId && (!revoked || registerId === draft?.toRegisterId),
  );
}

/** Another outlet before this one; empty while the cloud has named none. */
export function proposedOutletId({ destinations, outletId }: Sender): string {
  const outlets = destinations?.outlets ?? [];
  return (outlets.find((outlet) => outlet.outletId !== outletId) ?? outlets[0])?.outletId ?? '';
}

export function proposedTransfer(sender: Sender, origin: DraftOrigin): TypedTransfer {
  const { draft, request } = origin;
  const toOutletId = draft?.toOutletId ?? request?.requesterOutletId ?? proposedOutletId(sender);
  const wantedTill = draft ? draft.toRegisterId : request?.requesterRegisterId;
  const lines = proposedLines(origin);
  return {
    toOutletId,
    // A till that is not among the choices would be sent without being seen.
    toRegisterId:
      tillChoices(sender, toOutletId, origin).find((till) => till.registerId === wantedTill)?.registerId ??
      '',
    lines: lines.length > 0 ? lines : [emptyTransferLine()],
    note: draft?.note ?? (request ? translate('Demande {n}', { n: request.number }) : ''),
  };
}

function proposedLines({ draft, request }: DraftOrigin): DraftLine[] {
  if (draft) {
    return draft.lines.map(({ productId, quantity, lotId, lotNumber, serials = [] }) => ({
      key: newUuid(),
      productId,
      quantity: decimalForField(quantity),
      lotId,
      lotNumber,
      serials,
    }));
  }
  return (request?.lines ?? [])
    .filter((line) => !isZeroDecimal(line.quantityRemaining))
    .map((line) => ({
      ...emptyTransferLine(),
      productId: line.productId,
      quantity: decimalForField(line.quantityRemaining),
    }));
}

type Products = readonly Pick<Product, 'productId' | 'serialTracking'>[];

export function isSerialLine(line: DraftLine, products: Products): boolean {
  return products.some(({ productId, serialTracking }) => productId === line.productId && serialTracking);
}

/** Also of a request. The till would only say that some quantity is wrong. */
export function assertNotTooLong({ length }: readonly DraftLine[]): void {
  if (length > TRANSFER_LINES_MAX) {
    throw new InputProblem(translate('{n} lignes au plus : faites-en plusieurs.', { n: TRANSFER_LINES_MAX }));
  }
}

/** Throws an `InputProblem` for the first thing that is wrong. */
export function draftToSend(typed: TypedTransfer, sender: Sender, products: Products): DraftBody {
  const { toOutletId, toRegisterId, lines } = typed;
  if (toOutletId === '') throw new InputProblem(translate('Choisissez le magasin de destination.'));
  if (
    toOutletId === sender.outletId &&
    toRegisterId === '' &&
    tillChoices(sender, toOutletId, {}).length === 0
  ) {
    throw new InputProblem(translate('Aucune autre caisse dans ce magasin.'));
  }
  for (const line of lines) productToSend(line.productId);
  assertNotTooLong(lines);
  if (lines.some((line) => isSerialLine(line, products) && line.serials.length === 0)) {
    throw new InputProblem(translate('Choisissez les numéros de série des articles envoyés.'));
  }
  return {
    toOutletId,
    toRegisterId: toRegisterId || null,
    lines: lines.map((line) => ({
      productId: line.productId,
      ...(isSerialLine(line, products)
        ? { quantity: String(line.serials.length), serials: line.serials }
        : { quantity: quantityToSend(line.quantity) }),
      ...(line.lotId && { lotId: line.lotId }),
    })),
    note: typed.note.trim() || null,
  };
}

/**
 * Saves one new transfer, however often it is asked. The till answers a known id with the draft as it was first
 * created: what was corrected since, after a sending that failed, has to be written over it.
 */
export function newDraftSaver(requestId: string | undefined): (body: DraftBody) => Promise<Transfer> {
  const transferId = newUuid();
  /** What the till holds, if it holds anything; `null` when nobody can tell. */
  let held: string | null | undefined;
  return async (body) => {
    const wanted = JSON.stringify(body);
    if (held === undefined) held = wanted;
    else if (held !== wanted) held = null;
    const created = await transfersApi.create(transferId, body, requestId);
    if (held === wanted) return created;
    // The sending whose answer got lost went through.
    if (created.status === 'sent') throw new InputProblem(closeToSee(created.number));
    const updated = await transfersApi.update(transferId, body);
    held = wanted;
    return updated;
  };
}
