import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { Db, SqlParams } from '@kavru/checkout-engine/store/db';

/**
 * How the database does everything that is read during the call, step by step. "SCAN" reads a whole table and "USE
 * TEMP B-TREE FOR ORDER BY" sorts all rows that fit: on a table that grows with the shop, an old shop's till gets slow.
 */
export function queryPlansOf(engine: CheckoutEngine, read: (db: Db) => unknown): string[] {
  const plans: string[] = [];
  const explained = <Result>(run: (sql: string, ...params: SqlParams) => Result) => {
    return (sql: string, ...params: SqlParams): Result => {
      const steps = engine.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...params);
      plans.push(...steps.map((step) => step.detail));
      return run(sql, ...params);
    };
  };
  const { db } = engine;
  read({
    get: explained(db.get) as Db['get'],
    all: explained(db.all) as Db['all'],
    run: explained(db.run),
    get inTransaction() {
      return db.inTransaction;
    },
  });
  return plans;
}
