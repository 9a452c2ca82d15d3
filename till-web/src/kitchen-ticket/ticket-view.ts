import type { ORDER_MODE_LABELS } from './kitchen-labels.ts';

// What is drawn of a kitchen ticket. The till's tickets and the cards of a kitchen screen both fit.

export type TicketKind = 'new' | 'modified' | 'cancelled';

export interface TicketOption {
  optionId: string;
  groupId: string;
  nameFr: string;
  nameAr?: string | null;
  groupNameFr: string;
  groupNameAr?: string | null;
  quantity?: number | null;
}

export interface TicketLine {
  cafeLineId: string;
  productId: string;
  nameFr: string;
  nameAr: string | null;
  quantity: string;
  modifiers: readonly TicketOption[];
  combo: { nameFr: string } | null;
  optionsOnly?: boolean;
  kitchenNote: string | null;
  course?: number;
}

/** Something to make or to drop. */
export interface DiffEntry {
  sign: '+' | '-';
  quantity: string;
  line: TicketLine;
}

export interface OrderHeading {
  mode: keyof typeof ORDER_MODE_LABELS;
  label: string | null;
}

export interface TicketView {
  kind: TicketKind;
  station: string;
  revision: number;
  createdAt: string;
  lines: OrderHeading;
}
