import type { Expense } from '@kavru/checkout-engine/expenses/expense-records';
import { type CsvDelimiter, toCsv } from '@kavru/domain/csv';

const COLUMNS: Record<string, (expense: Expense) => string | null> = {
  date: (expense) => expense.businessDate,
  categorie: (expense) => expense.categoryName,
  montant: (expense) => expense.amount,
  paye_par: (expense) => (expense.source === 'drawer' ? 'Caisse' : expense.accountName),
  beneficiaire: (expense) => expense.payee,
  reference: (expense) => expense.reference,
  note: (expense) => expense.note,
  annulee: (expense) => (expense.voidedAt === null ? null : 'oui'),
  motif_annulation: (expense) => expense.voidReason,
};

export function expensesCsv(expenses: readonly Expense[], delimiter: CsvDelimiter): string {
  const rows = expenses.map((expense) => Object.values(COLUMNS).map((cell) => cell(expense)));
  return toCsv(Object.keys(COLUMNS), rows, delimiter);
}
