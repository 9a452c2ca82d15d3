import { COURSE_RULE, COVERS_MAX } from '@kavru/domain/cafe/table-service';

// The pack

export class RestaurantPackDisabledError extends Error {
  constructor() {
    super('the restaurant pack is not enabled');
  }
}

export class RestaurantNeedsCafeError extends Error {
  constructor() {
    super('the restaurant pack needs the café pack on');
  }
}

export class RestaurantBusyError extends Error {
  readonly openChecks: number;

  constructor(openChecks: number) {
    super(`the restaurant pack cannot be switched off: ${openChecks} open check(s) on a table`);
    this.openChecks = openChecks;
  }
}

/** A till that joins a café hub hands its tables over to it, so none of them may have an open check. */
export class RestaurantJoinOpenChecksError extends Error {
  readonly openChecks: number;

  constructor(openChecks: number) {
    super(`${openChecks} open check(s) on this till's tables: pay or close them before joining the café hub`);
    this.openChecks = openChecks;
  }
}

// The floor plan. What is archived is not found.

export class AreaNotFoundError extends Error {
  readonly areaId: string;

  constructor(areaId: string) {
    super(`dining area ${areaId} not found`);
    this.areaId = areaId;
  }
}

export class TableNotFoundError extends Error {
  readonly tableId: string;

  constructor(tableId: string) {
    super(`dining table ${tableId} not found`);
    this.tableId = tableId;
  }
}

// What is sent for a table

export class RestaurantCoversInvalidError extends Error {
  readonly reason: 'required' | 'range';

  constructor(reason: 'required' | 'range') {
    super(
      reason === 'required'
        ? 'the number of covers is required'
        : `covers is a whole number 1..${COVERS_MAX}`,
    );
    this.reason = reason;
  }
}

export class RestaurantCourseInvalidError extends Error {
  readonly reason: 'range' | 'empty';

  constructor(reason: 'range' | 'empty') {
    super(reason === 'range' ? COURSE_RULE : 'the check has no line in this course');
    this.reason = reason;
  }
}

export class CourseLockedError extends Error {
  readonly cafeLineId: string;

  constructor(cafeLineId: string) {
    super(`line ${cafeLineId} was already sent: its course cannot change`);
    this.cafeLineId = cafeLineId;
  }
}

export class VoidReasonRequiredError extends Error {
  readonly cafeLineIds: string[];

  constructor(cafeLineIds: string[]) {
    super('removing quantity already sent to the kitchen needs a reason');
    this.cafeLineIds = cafeLineIds;
  }
}
