import { addProduct, addTax, NOON, openPricedShop } from '@kavru/tests/support/priced-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';
import { allocateBasketDiscount, allocateCombo } from './basket-allocation.ts';
import { Fixed } from '@kavru/decimal/fixed';
import { calculateLine, quantityFromLabelPrice, groupUnitPrice, lineBaseGross, effectiveUnitPrice } from './line-calculation.ts';

const abs = (n: bigint) => (n < 0n ? -n : n);
const rd = (n: bigint, d: bigint): bigint => { const q = (2n * abs(n) + d) / (2n * d); return n < 0n ? -q : q; };
const T = (v: bigint, s: number): string => { const a = abs(v).toString().padStart(s + 1, '0'); return (v < 0n ? '-' : '') + (s ? `${a.slice(0, -s)}.${a.slice(-s)}` : a); };
const sum = (l: bigint[]) => l.reduce((a, b) => a + b, 0n);
function spread(A: bigint, g: bigint[]): bigint[] {
  const t = sum(g); if (t === 0n) return g.map(() => 0n);
  const sh = g.map((x) => rd(A * x, t));
  const order = g.map((_, i) => i).sort((a, b) => (g[a]! > g[b]! ? -1 : g[a]! < g[b]! ? 1 : a - b));
  let R = A - sum(sh);
  while (R !== 0n) { const u = R > 0n ? 1n : -1n; const i = order.find((k) => sh[k]! + u >= 0n && sh[k]! + u <= g[k]!)!; sh[i] = sh[i]! + u; R -= u; }
  return sh;
}
const pos = (x: bigint) => (x < 0n ? 0n : x);
function combo(q: bigint, C: bigint, comps: { b: bigint; d: bigint; u: bigint }[]) {
  const B = comps.map((c) => q * c.b), D = comps.map((c) => q * c.d), U = comps.map((c) => q * c.u);
  const Bp = B.map((b, i) => (D[i]! < 0n ? pos(b + D[i]!) : b));
  const G = B.map((b, i) => pos(b + D[i]!));
  const target = q * C + sum(U);
  const A = pos(sum(Bp) - target);
  let sh = comps.map(() => 0n), portions: bigint[] | null = null, fb = false;
  if (A > 0n) {
    const po = spread(q * C, Bp);
    const s1 = Bp.map((b, i) => b - po[i]! - U[i]!);
    if (s1.every((x) => x >= 0n)) { sh = s1; portions = po; } else { sh = spread(A, Bp); fb = true; }
  }
  return { A, fb, comps: comps.map((_, i) => ({ B: B[i]!, G: G[i]!, po: portions?.[i] ?? null, sh: sh[i]!, after: G[i]! - sh[i]! })) };
}
let state = 5;
const rnd = (n: number) => { state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff; return Math.floor((state / 0x80000000) * n); };

it('worked examples', () => {
  const f = (l: string[], s = 2) => l.map((x) => Fixed.fromString(x, s));
  const a = (v: string, g: string[], s = 2) => allocateBasketDiscount(f(g, s), { kind: 'amount', value: v }, s).map(String);
  expect(a('1.00', ['5.00', '3.00', '2.00'])).toEqual(['0.50', '0.30', '0.20']);
  expect(a('1.00', ['1', '1', '1'])).toEqual(['0.34', '0.33', '0.33']);
  expect(a('1.01', ['1', '1', '1'])).toEqual(['0.33', '0.34', '0.34']);
  expect(a('100', ['1000', '1000', '1000'], 0)).toEqual(['34', '33', '33']);
  expect(allocateBasketDiscount(f(['0.05', '0.05']), { kind: 'percent', value: '10' }).map(String)).toEqual(['0.01', '0.01']);
  const c = (q: string, C: string, l: [string, string, string][]) => allocateCombo({ q, comboPrice: C, components: l.map(([baseUnit, deltaSum, upcharge]) => ({ baseUnit, deltaSum, upcharge })) });
  const x = c('1', '50.00', [['40.00', '0', '0'], ['15.00', '0', '0'], ['12.00', '0', '2.00']]);
  expect([String(x.adjustment), x.components.map((k) => String(k.portion)), x.components.map((k) => String(k.comboShare))]).toEqual(['15.00', ['29.85', '11.19', '8.96'], ['10.15', '3.81', '1.04']]);
  const y = c('1', '20.00', [['30.00', '0', '0'], ['5.00', '0', '4.00']]);
  expect([String(y.adjustment), y.fallback, y.components.map((k) => String(k.comboShare))]).toEqual(['11.00', true, ['9.43', '1.57']]);
  expect(String(quantityFromLabelPrice('12.35', '24.70'))).toBe('0.500');
  expect(String(quantityFromLabelPrice('10.00', '3.00'))).toBe('3.333');
  const g = (q: string, p: string) => String(lineBaseGross({ unitPrice: p }, { productId: 'x', quantity: q }).gross);
  expect([g('0.375', '13.99'), g('0.125', '0.04')]).toEqual(['5.25', '0.01']);
  const t = (p: string, r: string, inclusive: boolean) => { const l = calculateLine({ product: { unitPrice: p }, taxCategory: { taxCategoryId: 't', ratePercent: r, inclusive }, input: { productId: 'x', quantity: '1' } }); return [l.lineSubtotal, l.taxAmount, l.lineTotal]; };
  expect([t('12.00', '20', true), t('10.00', '20', true), t('10.00', '20', false), t('0.05', '10', false)]).toEqual([['10.00', '2.00', '12.00'], ['8.33', '1.67', '10.00'], ['10.00', '2.00', '12.00'], ['0.05', '0.01', '0.06']]);
  expect(groupUnitPrice({ prices: new Map([['x', '9.99']]), percentOff: '10' }, 'x', '9.99')).toBe(null);
  expect(String(groupUnitPrice({ prices: new Map(), percentOff: '10' }, 'x', '9.99')!.unitPrice)).toBe('8.99');
  expect(String(effectiveUnitPrice('3.00', ['-5.00'], null))).toBe('0.00');
  expect(() => c('1.5', '1', [])).toThrow('combo quantity must be a whole number ≥ 1, got 1.5');
  expect(() => t('1.005', '20', true)).toThrow(RangeError);
});

it('random formules, and café orders charged again from their snapshot', () => {
  const seen = { saving: 0, fb: 0, none: 0 };
  const shop = openPricedShop();
  insertRow(shop.db, 'cafe_setting', { tenant_id: shop.tenantId, enabled: 1 });
  const taxes: Record<string, [string, boolean]> = { a: ['20', true], b: ['10', false] };
  for (const [id, [r, i]] of Object.entries(taxes)) addTax(shop, id, r, i);
  shop.db.run(`UPDATE tax_category SET rate_by_mode_json = '{"emporter":"5.5","sur_place":"20.0"}' WHERE tax_category_id = 'a'`);
  for (let i = 0; i < 6; i++) addProduct(shop, `p${i}`, { unitPrice: '1', tax_category_id: i % 2 ? 'a' : 'b' });
  for (let n = 0; n < 3000; n++) {
    const q = BigInt(1 + rnd(4)), C = BigInt(rnd(8000));
    const comps = Array.from({ length: 1 + rnd(5) }, () => {
      const b = BigInt(rnd(5000)); const raw = rnd(3) ? 0n : BigInt(rnd(3000) - 1500);
      return { b, raw, d: pos(b + raw) - b, u: rnd(3) ? 0n : BigInt(rnd(900)) };
    });
    const w = combo(q, C, comps);
    const got = allocateCombo({ q: String(q), comboPrice: T(C, 2), components: comps.map((c) => ({ baseUnit: T(c.b, 2), deltaSum: T(c.d, 2), upcharge: T(c.u, 2) })) });
    expect({ A: got.adjustment.units, fb: got.fallback, comps: got.components.map((c) => ({ B: c.baseGross.units, G: c.gross.units, po: c.portion?.units ?? null, sh: c.comboShare.units, after: c.grossAfterCombo.units })) }).toEqual(w);
    expect(sum(w.comps.map((c) => c.sh))).toBe(w.A);
    if (w.A === 0n) seen.none++; else if (w.fb) seen.fb++; else seen.saving++;
    if (n % 4) continue;
    // the same formule plus one single line with a promotion, as a sent order
    const single = { b: BigInt(rnd(3000) + 100), promo: BigInt(rnd(100)) };
    const comp = rnd(4) === 0;
    const mode = ['emporter', 'sur_place', 'livraison', undefined][rnd(4)] as any;
    const lines = comps.map((c, i) => ({
      input: { productId: `p${i}`, quantity: String(q), cafeLineId: `l${i}`, modifiers: c.raw ? [{ optionId: 'o' }] : null, combo: { comboId: 'c', instanceId: 'i', slotId: `s${i}` } },
      nameFr: `n${i}`, nameAr: null, modifiers: c.raw ? [{ optionId: 'o', priceDelta: T(c.raw, 2), quantity: 1 }] : [],
      combo: { comboId: 'c', instanceId: 'i', slotId: `s${i}`, comboPrice: T(C, 2), upcharge: T(c.u, 2) },
      priced: { baseUnitPrice: T(c.b, 2), effectiveUnitPrice: T(c.b + c.d, 2), taxRate: taxes[i % 2 ? 'a' : 'b']![0], taxInclusive: taxes[i % 2 ? 'a' : 'b']![1], promotion: null, comboShare: T(w.comps[i]!.sh, 2) },
    })) as any[];
    lines.push({ input: { productId: 'p5', quantity: '1', cafeLineId: 'x' }, nameFr: 'x', nameAr: null, modifiers: [], combo: null, priced: { baseUnitPrice: T(single.b, 2), effectiveUnitPrice: T(single.b, 2), taxRate: '20', taxInclusive: true, promotion: single.promo ? { promotionId: 'gone', discount: T(single.promo, 2), name: 'old' } : null, comboShare: null } });
    const last = comp ? 0n : single.b - single.promo;
    const grosses = [...w.comps.map((c) => c.after), last];
    const bp = sum(grosses) > 50n && rnd(2) ? 50n : 0n;
    const frozen = { orderId: 'o', lines, pricedBasket: { promotion: bp ? { promotionId: 'bp', discount: '0.50', name: null } : null }, total: T(sum(grosses), 2) } as any;
    const inputs = lines.map((l, i) => (comp && i === lines.length - 1 ? { ...l.input, discount: { kind: 'percent', value: '100', reason: 'x' } } : l.input));
    const r = shop.engine.priceLines(shop.tenantId, inputs, null, NOON, undefined, { frozen, cafeSale: true, orderMode: mode });
    const sh = bp ? spread(bp, grosses) : grosses.map(() => 0n);
    expect(r.lines.map((l) => [l.lineTotal, l.lineSubtotal])).toEqual(grosses.map((g, i) => {
      const L = g - sh[i]!; const a = i === lines.length - 1 || i % 2 === 1;
      if (!a) return [T(L + rd(L * 10n, 100n), 2), T(L, 2)];
      return [T(L, 2), T(rd(L * 1000n, mode === 'emporter' ? 1055n : 1200n), 2)];
    }));
    expect(r.modeRated).toBe(mode === 'emporter');
    expect(r.promotionBasket?.name).toBe(bp ? 'bp' : undefined);
    const wrong = structuredClone(frozen); wrong.total = T(sum(grosses) + 1n, 2);
    expect(() => shop.engine.priceLines(shop.tenantId, inputs, null, NOON, undefined, { frozen: wrong })).toThrow('(total)');
  }
  console.log(seen);
});
