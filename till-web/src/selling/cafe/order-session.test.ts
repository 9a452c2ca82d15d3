import { beforeEach, expect, it } from 'vitest';
import type { CafeMenuAnswer } from '../../api/records/cafe.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { reducedSentLines } from '../../cafe/order/check-rules.ts';
import { staleMenuLines } from '../../cafe/order/use-menu-lease.ts';
import { orderContentKey, startTableOrder } from './order-session.ts';
import { FRESH_ORDER, readOrderSession } from './stored-order.ts';

const line = (key: string, more: object = {}) =>
  ({
    key,
    product: { productId: 'tea' },
    quantity: '2',
    discount: null,
    override: null,
    ...more,
  }) as BasketLine;
const table = (tableId: string) => ({
  tableId,
  label: tableId,
  covers: 2,
  serverStaffId: 's',
  serverName: null,
});

const sent = [line('a', { cafeLineId: 'a' })];
const editing = { orderId: 'o1', loadedKey: orderContentKey(sent, 'sur_place', 'T1') };
const check = { label: 'T1', table: table('T1'), editing };

beforeEach(() => sessionStorage.clear());

it.each<[string, object, BasketLine[], string | false]>([
  ['an empty ticket', {}, [], 'T2'],
  ['a check that was only looked at', check, [line('a', { cafeLineId: 'a', quantity: '2.000' })], 'T2'],
  ['a check whose last line was taken off', check, [], 'T2'],
  ['a check with something unsent', check, [...sent, line('b')], false],
  ['an order of the counter', { label: 'T1', editing }, sent, false],
  ['an addition', { adding: { orderId: 'o1' } }, [], false],
  ['a ticket with lines', {}, [line('b')], false],
])('another table is opened over %s only if nothing is lost', (_case, session, basket, opened) => {
  sessionStorage.setItem('kavru.cafe.order.v1', JSON.stringify(session));
  sessionStorage.setItem('kavru.cart.v1', JSON.stringify(basket));
  sessionStorage.setItem('kavru.cart.draft.v1', 'parked');
  expect(startTableOrder(table('T2'), 'o2')).toBe(opened !== false);
  expect(readOrderSession()).toMatchObject(
    opened ? { editing: null, openOrderId: 'o2', label: opened } : session,
  );
  expect(sessionStorage.getItem('kavru.cart.v1')).toBe(opened ? null : JSON.stringify(basket));
  expect(sessionStorage.getItem('kavru.cart.draft.v1')).toBe(opened ? null : 'parked');
});

it.each([
  ['loaded anew when it was only looked at', sent, 'o1'],
  ['kept when something on it is not sent yet', [...sent, line('b')], undefined],
])('the check on the ticket is %s', (_case, basket, toLoad) => {
  sessionStorage.setItem('kavru.cafe.order.v1', JSON.stringify(check));
  sessionStorage.setItem('kavru.cart.v1', JSON.stringify(basket));
  expect(startTableOrder(table('T1'), 'o1')).toBe(true);
  expect(readOrderSession().openOrderId).toBe(toLoad);
});

it.each(['{', '7', '[]', '{"label":null}', '{"editing":"o1"}', '{"table":[]}'])(
  'a stored session %s counts as none',
  (stored) => {
    sessionStorage.setItem('kavru.cafe.order.v1', stored);
    expect(readOrderSession()).toEqual(FRESH_ORDER);
  },
);

it('asks for a reason only where less is left than was sent', () => {
  const basket = [
    line('a', { cafeLineId: 'same' }),
    line('b', { cafeLineId: 'less' }),
    line('c', { cafeLineId: 'more' }),
  ];
  expect(reducedSentLines({ same: '2.000', less: '10', more: '1', gone: '0.278' }, basket)).toEqual([
    'less',
    'gone',
  ]);
});

it('a new menu takes unsent lines off the ticket, whole combos with them, and nothing that is being cooked', () => {
  const menu = {
    groups: [
      {
        active: true,
        options: [
          { optionId: 'oat', active: false },
          { optionId: 'milk', active: true },
        ],
      },
    ],
    combos: [{ comboId: 'morning', active: true }],
  } as unknown as CafeMenuAnswer;
  const oat = { modifiers: [{ optionId: 'oat' }] };
  const combo = { comboId: 'morning', instanceId: 'one' };
  const basket = [
    line('unsent', oat),
    line('cooking', { ...oat, cafeLineId: 'x' }),
    line('milk', { modifiers: [{ optionId: 'milk' }] }),
    line('drink', { ...oat, combo }),
    line('cake', { combo }),
    line('retired', { combo: { comboId: 'noon', instanceId: 'two' } }),
  ];
  expect(staleMenuLines(basket, menu).map(({ key }) => key)).toEqual(['unsent', 'drink', 'cake', 'retired']);
});
