/** An expense, or a category of expenses. */
export class ExpenseNotFoundError extends Error {}
