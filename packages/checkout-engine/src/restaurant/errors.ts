/** A till that joins a café hub hands its tables over to it, so none of them may have an open check. */
export class RestaurantJoinOpenChecksError extends Error {
  readonly openChecks: number;

  constructor(openChecks: number) {
    super(`${openChecks} open check(s) on this till's tables: pay or close them before joining the café hub`);
    this.openChecks = openChecks;
  }
}
