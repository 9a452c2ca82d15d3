export class MoneyAccountNotFoundError extends Error {}

/** An account, category or expense is not in the state that the request needs: archived, empty, void already. */
export class ExpenseStateError extends Error {}
