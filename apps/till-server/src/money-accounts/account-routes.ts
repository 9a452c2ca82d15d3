/*
 * Lets a manager list the money accounts, set them up, transfer between them and record deposits
 * and withdrawals. The fields are declared here mostly by type, and the engine does the work on
 * them. Calls that move money answer with the fresh list of accounts, so a screen needs no second
 * request.
 */
import type { MoneyAccountKind } from '@kavru/checkout-engine/money-accounts/account-ledger';
import { badInputAs400 } from '../http/bad-input.ts';
import { judgedByEngine, numberOr } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

/**
 * The type argument exists only for the compiler and checks nothing while the till runs.
 */
const text = judgedByEngine<string>();
const textOrNone = judgedByEngine<string | null | undefined>();

/** The safe, the bank, and the money that goes into, out of and between them. */
export const moneyAccountRoutes = ({ engine, config }: Till) => {
  // A function and not a stored list: it is called after the engine has booked a transfer or
  // movement, so the balances it returns include it.
  const accounts = () => engine.listMoneyAccounts(config.tenantId);

  // Wraps the whole list, so a route added inside it gets the same handling of bad input.
  return badInputAs400([
    route('GET /api/accounts', 'manager', () => ({ accounts: accounts() })),

    route(
      'POST /api/accounts',
      'manager',
      {
        body: {
          accountId: textOrNone,
          kind: judgedByEngine<MoneyAccountKind | undefined>(),
          name: text,
          active: judgedByEngine<boolean | undefined>(),
          openingBalance: textOrNone,
        },
      },
      ({ actor, body }) => ({ account: engine.setMoneyAccount({ ...actor, ...body }) }),
    ),

    route(
      'POST /api/accounts/transfer',
      'manager',
      { body: { fromAccountId: text, toAccountId: text, amount: text, note: textOrNone } },
      ({ actor, body }) => ({
        ...engine.transferBetweenAccounts({ ...actor, ...body }),
        amount: body.amount,
        accounts: accounts(),
      }),
    ),

    route(
      'GET /api/accounts/:accountId/movements',
      'manager',
      { query: { limit: numberOr(200) } },
      ({ params, query }) => ({
        movements: engine.listAccountMovements(config.tenantId, params.accountId, query.limit),
      }),
    ),

    route(
      'POST /api/accounts/:accountId/movements',
      'manager',
      { body: { kind: judgedByEngine<'deposit' | 'withdrawal'>(), amount: text, note: text } },
      ({ actor, params, body }) => ({
        movement: engine.recordAccountMovement({ ...actor, ...params, ...body }),
        accounts: accounts(),
      }),
    ),
  ]);
};
