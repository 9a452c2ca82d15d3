/** What a sold or ordered café line remembers of the menu, so that it can be read and priced again without it. */
export interface CafeLineSnapshot {
  /** Stays with the line through every revision of its order. */
  cafeLineId: string | null;
  nameFr: string | null;
  nameAr: string | null;
  /** The product's price before its options. */
  baseUnitPrice: string | null;
  modifiers: OptionSnapshot[] | null;
  kitchenNote: string | null;
  combo: ComboSnapshot | null;
  /** What the formule took off this line; null outside a formule. */
  comboShare: string | null;
}

/** One chosen option. The two optional fields are left out where they do not apply, never set to null. */
export interface OptionSnapshot {
  groupId: string;
  groupNameFr: string;
  groupNameAr: string | null;
  optionId: string;
  nameFr: string;
  nameAr: string | null;
  /** For one choice of the option. */
  priceDelta: string;
  /** Only when the option is chosen more than once. */
  quantity?: number;
  /** Only when the option is prepared at a kitchen station of its own. */
  station?: string;
}

/** The line's place in one sold formule. */
export interface ComboSnapshot {
  comboId: string;
  instanceId: string;
  nameFr: string;
  nameAr: string | null;
  slotId: string;
  slotNameFr: string;
  comboPrice: string;
  upcharge: string;
  /** How many times the formule is sold, as a whole number in text. */
  quantity: string;
}
