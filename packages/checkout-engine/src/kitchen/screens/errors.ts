/*
 * Gives each refusal around kitchen screens and their cards a class of its own, with the facts a
 * caller needs as readonly fields, so that nobody has to parse a message. None of the classes sets
 * `name`, which therefore reads "Error" on them all: tell them apart with `instanceof`. The two
 * without fields say nothing about the cause on purpose of their callers, who must not add it.
 */
import type { KitchenCard } from '../cards/kitchen-cards.ts';

/** Wrong, used, expired or never issued: whoever guesses is not told which. */
export class KdsPairingCodeInvalidError extends Error {
  constructor() {
    super('pairing code invalid');
  }
}

/**
 * Thrown once a device has proved the code but connects in the wrong way for its kind. `codeKind`
 * is the kind the code was issued for, not what the device claims to be.
 */
export class KdsPairingKindError extends Error {
  readonly codeKind: string;
  constructor(codeKind: string) {
    super(`this pairing code is for a ${codeKind}`);
    this.codeKind = codeKind;
  }
}

export class KdsScreenNotFoundError extends Error {
  readonly screenId: string;
  constructor(screenId: string) {
    super(`kitchen screen ${screenId} not found`);
    this.screenId = screenId;
  }
}

export class KdsScreenNotPendingError extends Error {
  readonly screenId: string;
  constructor(screenId: string) {
    super(`kitchen screen ${screenId} is not pending confirmation`);
    this.screenId = screenId;
  }
}

export type SecureRefusal = 'not_active' | 'kind' | 'already_secure' | 'require_secure';

export class KdsSecureRefusedError extends Error {
  readonly reason: SecureRefusal;
  constructor(reason: SecureRefusal) {
    super(`secure upgrade refused (${reason})`);
    this.reason = reason;
  }
}

/** Also for what exists, at a station that is not this screen's. */
export class KdsTicketNotFoundError extends Error {
  constructor() {
    super('not found');
  }
}

/**
 * The message names neither order nor station; they are in the fields only.
 */
export class KdsCardCancelledError extends Error {
  readonly orderId: string;
  readonly station: string;
  constructor(orderId: string, station: string) {
    super('the kitchen card is cancelled');
    this.orderId = orderId;
    this.station = station;
  }
}

export class KdsCardNotReadyError extends Error {
  readonly orderId: string;
  readonly station: string;
  constructor(orderId: string, station: string) {
    super('the kitchen card is not ready');
    this.orderId = orderId;
    this.station = station;
  }
}

export class KdsCardChangedError extends Error {
  readonly card: KitchenCard;
  constructor(card: KitchenCard) {
    super('the kitchen card changed since it was displayed');
    this.card = card;
  }
}
