import { addProduct, addTax, NOON, openPricedShop } from '@kavru/tests/support/priced-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';

// plain re-reading in BigInt
const abs = (n: bigint) => (n < 0n ? -n : n);
const rd = (n: bigint, d: bigint): bigint => {
  const neg = n < 0n !== d < 0n && n !== 0n;
  const q = (2n * abs(n) + abs(d)) / (2n * abs(d));
  return neg ? -q : q;
};
const p10 = (n: number) => 10n ** BigInt(n);
const P = (t: string, s: number): bigint => {
  const m = /^(-?)(\d+)(?:\.(\d+))?$/.exec(t)!;
  if ((m[3] ?? '').length > s) throw new RangeError('prec ' + t);
  const v = BigInt(m[2]! + (m[3] ?? '').padEnd(s, '0'));
  return m[1] ? -v : v;
};
const T = (v: bigint, s: number): string => {
  const a = abs(v).toString().padStart(s + 1, '0');
  return (v < 0n ? '-' : '') + (s ? `${a.slice(0, -s)}.${a.slice(-s)}` : a);
};
const pct = (a: bigint, p: string) => rd(a * P(p, 4), 1000000n);
const qty = (q: bigint, price: bigint) => rd(q * price, 1000n);
const total = (l: bigint[]) => l.reduce((a, b) => a + b, 0n);

function allocate(g: bigint[], d: { kind: string; value: bigint | string }): bigint[] {
  if (d.kind === 'percent') return g.map((x) => pct(x, d.value as string));
  const A = d.value as bigint;
  const t = total(g);
  if (t === 0n) return g.map(() => 0n);
  const sh = g.map((x) => rd(A * x, t));
  let R = A - total(sh);
  const order = g.map((_, i) => i).sort((a, b) => (g[a]! > g[b]! ? -1 : g[a]! < g[b]! ? 1 : a - b));
  while (R !== 0n) {
    const u = R > 0n ? 1n : -1n;
    const i = order.find((k) => sh[k]! + u >= 0n && sh[k]! + u <= g[k]!);
    if (i === undefined) throw new RangeError('residual');
    sh[i] = sh[i]! + u;
    R -= u;
  }
  return sh;
}

let state = 99;
const rnd = (n: number) => {
  state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
  return Math.floor((state / 0x80000000) * n);
};
const pick = <X,>(l: readonly X[]): X => l[rnd(l.length)]!;
const money = (s: number, max: number) => T(BigInt(rnd(max * 10 ** s)), s);

interface Prod { id: string; price: string; tax: string; cat: string | null; unit: string; carton: number | null }
interface Promo { promotion_id: string; name: string; kind: string; target_kind: string; target_id: string | null; value: string; buy_qty: number | null; get_qty: number | null; threshold: string | null; basket_kind: string | null; starts_at: string | null; ends_at: string | null; priority: number; active: number; outlet_ids: string | null; created_at: string; updated_at: string }
const TAX: Record<string, [string, boolean]> = { a: ['20', true], b: ['7.5', true], c: ['14', false], d: ['0', true], e: ['5.5', false] };
const NOWL = '2026-01-15T12:00';

function live(ps: Promo[], outlet: string) {
  return ps.filter((p) => p.active === 1 && (p.starts_at === null || p.starts_at <= NOWL) && (p.ends_at === null || p.ends_at > NOWL))
    .filter((p) => p.outlet_ids === null || (JSON.parse(p.outlet_ids) as string[]).some((o) => o.toLowerCase() === outlet.toLowerCase()));
}
const better = (a: Promo, b: Promo) => {
  if (a.priority !== b.priority) return a.priority > b.priority;
  const s = (x: Promo) => x.starts_at ?? '';
  if (s(a) !== s(b)) return s(a) < s(b);
  if (a.created_at !== b.created_at) return a.created_at < b.created_at;
  return a.promotion_id < b.promotion_id;
};

function lineDisc(p: Promo, l: { id: string; cat: string | null; q: bigint; unit: bigint; gross: bigint; ok: boolean; label: boolean }, s: number): bigint {
  if (p.kind === 'basket_threshold' || !l.ok) return 0n;
  if (p.target_kind === 'product' && p.target_id !== l.id) return 0n;
  if (p.target_kind === 'category' && (l.cat === null || l.cat !== p.target_id)) return 0n;
  if (l.label && p.kind !== 'percent_off') return 0n;
  let d = 0n;
  const whole = l.q % 1000n === 0n;
  const n = l.q / 1000n;
  if (p.kind === 'percent_off') d = pct(l.gross, p.value);
  if (p.kind === 'amount_off') d = qty(l.q, P(p.value, s));
  if (p.kind === 'fixed_price') d = l.gross - qty(l.q, P(p.value, s));
  if (p.kind === 'multi_buy' && whole && n >= BigInt(p.buy_qty!)) {
    const g = n / BigInt(p.buy_qty!);
    d = g * BigInt(p.buy_qty!) * l.unit - g * P(p.value, s);
  }
  if (p.kind === 'buy_get' && whole && n >= BigInt(p.buy_qty! + p.get_qty!)) {
    const c = (n / BigInt(p.buy_qty! + p.get_qty!)) * BigInt(p.get_qty!);
    d = pct(c * l.unit, p.value);
  }
  if (d <= 0n || l.gross <= 0n) return 0n;
  return d > l.gross ? l.gross : d;
}

function oracle(prods: Map<string, Prod>, promos: Promo[], outlet: string, lines: any[], bd: any, group: any, s: number) {
  const lp = live(promos, outlet);
  const w = lines.map((l) => {
    const pr = prods.get(l.productId)!;
    let list = P(pr.price, s);
    const q = P(l.quantity, 3);
    let gp: any = null;
    if (group && l.unitPriceOverride == null && !l.labelPrice) {
      const own = group.prices.get(pr.id);
      const cand = own !== undefined ? P(own, s) : group.percentOff !== null ? rd(list * (1000000n - P(group.percentOff, 4)), 1000000n) : null;
      if (cand !== null && cand < list) gp = { price: cand, kind: own !== undefined ? 'list' : 'percent' };
    }
    const unit = l.unitPriceOverride != null ? P(l.unitPriceOverride, s) : gp ? gp.price : list;
    const gross = l.labelPrice ? P(l.labelPrice, s) : qty(q, unit);
    let best: { p: Promo; d: bigint } | null = null;
    for (const p of lp) {
      const d = lineDisc(p, { id: pr.id, cat: pr.cat, q, unit, gross, ok: l.unitPriceOverride == null && !gp, label: !!l.labelPrice }, s);
      if (d > 0n && (!best || d > best.d || (d === best.d && better(p, best.p)))) best = { p, d };
    }
    const g1 = gross - (best?.d ?? 0n);
    const disc = l.discount ? (l.discount.kind === 'percent' ? pct(g1, l.discount.value) : P(l.discount.value, s)) : null;
    const g2 = g1 - (disc ?? 0n);
    if (disc !== null && g2 < 0n) throw new RangeError(`discount ${T(disc, s)} exceeds line gross ${T(g1, s)} for product ${pr.id}`);
    return { l, pr, q, list, gp, unit, best, disc, g2 };
  });
  // basket promotion
  const idx = w.flatMap((x, i) => (x.gp ? [] : [i]));
  const gs = idx.map((i) => w[i]!.g2);
  const basket = total(gs);
  let bp: { p: Promo; sh: bigint[]; t: bigint } | null = null;
  if (basket > 0n)
    for (const p of lp) {
      if (p.kind !== 'basket_threshold' || basket < P(p.threshold!, s)) continue;
      let sh: bigint[];
      if (p.basket_kind === 'percent') sh = allocate(gs, { kind: 'percent', value: p.value });
      else { const v = P(p.value, s); sh = allocate(gs, { kind: 'amount', value: v > basket ? basket : v }); }
      const t = total(sh);
      if (t !== 0n && (!bp || t > bp.t || (t === bp.t && better(p, bp.p)))) bp = { p, sh, t };
    }
  const bs = w.map(() => 0n);
  if (bp) for (const [k, i] of idx.entries()) bs[i] = bp.sh[k]!;
  const after = w.map((x, i) => x.g2 - bs[i]!);
  let hand: bigint[] | null = null;
  if (bd) {
    if (bd.kind === 'amount' && P(bd.value, s) > total(after)) throw new RangeError(`basket discount ${bd.value} exceeds the basket's gross ${T(total(after), s)} after item discounts`);
    hand = allocate(after, { kind: bd.kind, value: bd.kind === 'amount' ? P(bd.value, s) : bd.value });
  }
  return {
    lines: w.map((x, i) => {
      const L = after[i]! - (hand?.[i] ?? 0n);
      const [rate, incl] = TAX[x.pr.tax]!;
      const r = P(rate, 4);
      const base = incl ? rd(L * 1000000n, 1000000n + r) : L;
      const tax = incl ? L - base : rd(L * r, 1000000n);
      return {
        lineId: '', productId: x.pr.id, quantity: T(x.q, 3), unitPrice: T(x.unit, s), lineSubtotal: T(base, s), taxCategoryId: x.pr.tax,
        taxRatePercent: rate, taxAmount: T(tax, s), lineTotal: T(base + tax, s),
        overrideReason: x.l.unitPriceOverride != null ? x.l.overrideReason : null, cartonBreakdown: x.l.cartonBreakdown ?? null,
        discountAmount: x.disc === null ? null : T(x.disc, s), discountReason: x.l.discount?.reason ?? null,
        basketDiscountShare: hand ? T(hand[i]!, s) : null, labelPrice: x.l.labelPrice ? T(P(x.l.labelPrice, s), s) : null,
        promotionId: x.best?.p.promotion_id ?? null, promotionName: x.best?.p.name ?? null, promotionDiscount: x.best ? T(x.best.d, s) : null,
        promotionBasketShare: bs[i] === 0n ? null : T(bs[i]!, s),
        ...(x.gp ? { listUnitPrice: T(x.list, s), groupPriceKind: x.gp.kind } : {}),
      };
    }),
    basketTotal: hand ? T(total(hand), s) : null,
    promotionBasket: bp ? { promotionId: bp.p.promotion_id, name: bp.p.name, total: T(bp.t, s) } : null,
    modeRated: false, groupPriced: w.some((x) => x.gp),
  };
}

it.each([['MAD', 2, 1], ['XOF', 0, 2], ['MAD', 2, 3], ['MAD', 2, 4],['XOF',0,5], ['MAD', 2, 6]] as const)('%s', (currency, s, seed) => {
  state = seed * 7919;
  const stats = { ok: 0, err: 0, lp: 0, bp: 0, gp: 0, ties: 0 };
  for (let round = 0; round < 25; round++) {
    const shop = openPricedShop();
    if (currency === 'XOF') insertRow(shop.db, 'locale_setting', { tenant_id: shop.tenantId, time_zone: 'Africa/Casablanca', currency, country: 'SN', updated_at: '2026-01-05T08:00:00.000Z' });
    for (const [id, [rate, incl]] of Object.entries(TAX)) addTax(shop, id, rate, incl);
    const prods = new Map<string, Prod>();
    for (let i = 0; i < 6; i++) {
      const p: Prod = { id: `p${i}`, price: pick([money(s, 100), money(s, 10), money(s, 10), money(s, 1000), '5', '10', '0']), tax: pick(Object.keys(TAX)), cat: pick([null, 'c1', 'c2']), unit: pick(['piece', 'kg']), carton: pick([null, 6, 12]) };
      prods.set(p.id, p);
      if (p.cat && !shop.db.get('SELECT 1 FROM category WHERE category_id = ?', p.cat)) insertRow(shop.db, 'category', { category_id: p.cat, tenant_id: shop.tenantId, name_fr: p.cat });
      addProduct(shop, p.id, { unitPrice: p.price, tax_category_id: p.tax, unit: p.unit, category_id: p.cat, carton_size: p.carton });
    }
    const promos: Promo[] = [];
    for (let i = 0; i < rnd(9); i++) {
      const kind = pick(['percent_off', 'amount_off', 'fixed_price', 'multi_buy', 'buy_get', 'basket_threshold', 'basket_threshold']);
      const target_kind = kind === 'basket_threshold' ? 'all' : pick(['product', 'category', 'all']);
      const basket_kind = kind === 'basket_threshold' ? pick(['percent', 'amount']) : null;
      const percent = pick(['10', '50', '100', '33.33', '0.01', '12.5']);
      const threshold = kind === 'basket_threshold' ? pick(['0', '10', '50', '100']) : null;
      const value = kind === 'percent_off' || kind === 'buy_get' || basket_kind === 'percent' ? percent : kind === 'basket_threshold' ? pick([threshold === '0' ? '1' : '5', '7']) : pick(['1', '2', '5', money(s, 20)]);
      const p: Promo = {
        promotion_id: pick(['a', 'b', 'Z', 'm']) + i, name: `N${i}`, kind, target_kind,
        target_id: target_kind === 'product' ? `p${rnd(6)}` : target_kind === 'category' ? pick(['c1', 'c2']) : null,
        value, buy_qty: kind === 'multi_buy' ? 2 + rnd(3) : kind === 'buy_get' ? 1 + rnd(3) : null, get_qty: kind === 'buy_get' ? 1 + rnd(2) : null,
        threshold, basket_kind, starts_at: pick([null, null, '2026-01-01T00:00', NOWL, '2026-01-15T12:01', '2025-01-01T00:00']),
        ends_at: pick([null, null, null, NOWL, '2026-01-15T12:01', '2026-01-15T11:59']), priority: pick([0, 0, 5]), active: pick([1, 1, 1, 1, 0]),
        outlet_ids: pick([null, null, null, JSON.stringify([shop.device.outletId.toUpperCase()]), '["x"]', '[]']),
        created_at: pick(['2026-01-01T00:00:00.000Z', '2026-01-02T00:00:00.000Z']), updated_at: '2026-01-01T00:00:00.000Z',
      };
      if (promos.some((o) => o.promotion_id === p.promotion_id)) continue;
      promos.push(p);
      insertRow(shop.db, 'promotion', { tenant_id: shop.tenantId, ...p });
    }
    for (let b = 0; b < 60; b++) {
      const lines = Array.from({ length: 1 + rnd(7) }, () => {
        const p = prods.get(`p${rnd(6)}`)!;
        let quantity = pick([String(1 + rnd(9)), String(1 + rnd(9)), T(BigInt(1 + rnd(5000)), 3), '1.50']);
        const l: any = { productId: p.id, quantity };
        const k = rnd(10);
        if (k === 0) Object.assign(l, { unitPriceOverride: pick(['0', money(s, 50)]), overrideReason: 'r' });
        if (k === 1 && P(p.price, s) > 0n) {
          const label = 1 + rnd(3000);
          const q = rd(BigInt(label) * 1000n, P(p.price, s));
          Object.assign(l, { labelPrice: T(BigInt(label), s), quantity: T(q, 3) });
        }
        if (k === 2 && p.carton) { const c = rnd(3), u = 1 + rnd(5); Object.assign(l, { quantity: String(c * p.carton + u), cartonBreakdown: { cartons: String(c), units: String(u) } }); }
        if (rnd(4) === 0) l.discount = rnd(3) ? { kind: 'percent', value: pick(['100', '0', '10', '33.3333', '50']), reason: 'd' } : { kind: 'amount', value: pick(['0', '1', '3']), reason: 'd' };
        return l;
      });
      const bd = pick([null, null, { kind: 'percent', value: pick(['10', '100', '33.3333', '0']), reason: 'b' }, { kind: 'amount', value: pick(['1', '2', '7', money(s, 30)]), reason: 'b' }]);
      const group = pick([null, null, { groupId: 'g', name: 'G', customerId: 'c', percentOff: pick([null, '10', '99.99', '0.01']), prices: new Map([['p0', '4'], ['p1', money(s, 100)]]) }]);
      let want: any, got: any;
      try { want = oracle(prods, promos, shop.device.outletId, lines, bd, group, s); } catch (e) { want = (e as Error).message; }
      try {
        const r = shop.engine.priceLines(shop.tenantId, lines, bd as any, NOON, undefined, { priceGroup: group as any });
        got = JSON.parse(JSON.stringify(r));
      } catch (e) { got = (e as Error).message; }
      expect(got, JSON.stringify({ lines, bd, promos, prods: [...prods.values()], group })).toEqual(want);
      if (typeof want === 'string') stats.err++;
      else { stats.ok++; if (want.promotionBasket) stats.bp++; if (want.groupPriced) stats.gp++; if (want.lines.some((l: any) => l.promotionId)) stats.lp++; }
    }
  }
  console.log(currency, stats);
});
