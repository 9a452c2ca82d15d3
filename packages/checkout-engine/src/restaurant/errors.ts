// Editing the floor plan

export class RestaurantFloorManagedByHubError extends Error {
  constructor() {
    super('the floor plan is managed by the café hub (T1): edit it there');
  }
}

type FloorFault =
  'area_name' | 'position' | 'size' | 'label' | 'seats' | 'shape' | 'positions' | 'course' | 'category';

export class RestaurantFloorInvalidError extends Error {
  readonly reason: FloorFault;

  constructor(reason: FloorFault, message: string) {
    super(message);
    this.reason = reason;
  }
}

/** Names the table that has the label. */
export class TableLabelTakenError extends Error {
  readonly tableId: string;

  constructor(tableId: string) {
    super('another active table already carries this label');
    this.tableId = tableId;
  }
}

export class RestaurantTableBusyError extends Error {
  readonly tableId: string;

  constructor(tableId: string) {
    super(`dining table ${tableId} has an open check`);
    this.tableId = tableId;
  }
}

export class RestaurantAreaNotEmptyError extends Error {
  readonly tables: number;

  constructor(tables: number) {
    super(`the dining area still has ${tables} active table(s)`);
    this.tables = tables;
  }
}

// Acting on a check

export class RestaurantNotACheckError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`order ${orderId} is not a table check`);
    this.orderId = orderId;
  }
}

export class NothingToFireError extends Error {
  readonly orderId: string;

  constructor(orderId: string) {
    super(`check ${orderId} has no held course`);
    this.orderId = orderId;
  }
}

export class RestaurantServerNotFoundError extends Error {
  readonly staffId: string;

  constructor(staffId: string) {
    super(`staff member ${staffId} is not an active staff member`);
    this.staffId = staffId;
  }
}

/** Why a line cannot be cut in two. */
export type CutRefusal = 'combo_partial' | 'comp_partial' | 'not_divisible' | 'promotion';
type TransferRefusal = CutRefusal | 'same_check' | 'basket_promotion' | 'course_state' | 'all_lines';

export class TransferRefusedError extends Error {
  readonly reason: TransferRefusal;

  constructor(reason: TransferRefusal) {
    super(`the lines cannot be moved (${reason})`);
    this.reason = reason;
  }
}

type CompRefusal = 'already' | 'combo' | 'basket_promotion' | 'promotion' | 'not_divisible' | 'not_comped';

export class CompRefusedError extends Error {
  readonly reason: CompRefusal;

  constructor(reason: CompRefusal) {
    super(`the line cannot be offered (${reason})`);
    this.reason = reason;
  }
}
