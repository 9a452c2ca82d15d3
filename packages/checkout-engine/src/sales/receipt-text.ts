/*
 * Builds a receipt as lines of text joined by line breaks, from top to bottom in one array.
 * Optional blocks return an empty array when they have nothing to say, and otherwise bring their
 * own rule. One money function, made for the sale's currency, is passed to the helpers that print
 * amounts.
 */
import { formatMoney, isZeroAmount } from '@kavru/domain/money';
import type { Sale, SaleLine } from './sale-types.ts';

/**
 * Sets the length of the rules only; longer lines are neither wrapped nor cut.
 */
const WIDTH = 32;
const DOUBLE_RULE = '='.repeat(WIDTH);
const RULE = '-'.repeat(WIDTH);
/** Amounts of the totals begin behind it. */
const LABEL_WIDTH = 19;

type Money = (amount: string) => string;

/** The receipt as plain text, for whoever has no printer at hand. It tells what the sale's record holds. */
export function renderReceiptText(
  sale: Sale,
  { isDuplicate = false }: { isDuplicate?: boolean } = {},
): string {
  const currency = sale.currency ?? 'MAD';
  // Dirham amounts are printed as stored, so '10.00' gives '10.00 MAD'. Other currencies go
  // through formatMoney, where '1500' in XOF gives 1 500 F CFA.
  const money: Money = (amount) =>
    currency === 'MAD' ? `${amount} MAD` : formatMoney(amount, { currency, lang: 'fr' });
  return [
    DOUBLE_RULE,
    '          Kavru (pilote)',
    `      Reçu de caisse - ${currency}`,
    ...(isDuplicate ? ['      ** DUPLICATA **'] : []),
    DOUBLE_RULE,
    `Vente: ${sale.saleId.slice(0, 8)}  Date: ${sale.postedAt}`,
    RULE,
    ...sale.lines.flatMap((line) => soldLine(line, money)),
    ...changedPrices(sale.lines),
    ...basketDiscount(sale, money),
    RULE,
    ...totals(sale, money),
    DOUBLE_RULE,
    '          Merci !',
    DOUBLE_RULE,
  ].join('\n');
}

/**
 * Decides both the star behind a line and whether its reasons are listed below, so the two cannot
 * drift apart.
 */
function isChanged({ overrideReason, discountAmount }: SaleLine): boolean {
  return overrideReason !== null || discountAmount !== null;
}

function soldLine(line: SaleLine, money: Money): string[] {
  const { quantity, unitPrice, lineTotal, discountAmount } = line;
  const sold = `${quantity} x ${unitPrice}  = ${money(lineTotal)}${isChanged(line) ? ' *' : ''}`;
  return discountAmount === null ? [sold] : [sold, `  remise -${money(discountAmount)}`];
}

/** Why a line was sold at another price than the shop's. */
function changedPrices(lines: readonly SaleLine[]): string[] {
  const changed = lines.filter(isChanged);
  if (changed.length === 0) return [];
  // A line that was both repriced and discounted gives two reasons, the price first.
  const reasons = changed.flatMap(({ overrideReason, discountAmount, discountReason }) => [
    ...(overrideReason === null ? [] : [`* Prix modifié: ${overrideReason}`]),
    ...(discountAmount === null ? [] : [`* Remise: ${discountReason ?? ''}`]),
  ]);
  return [RULE, ...reasons];
}

function basketDiscount({ basketDiscount: discount }: Sale, money: Money): string[] {
  if (!discount) return [];
  // A value of '10' reads 10% for a percent discount, and as an amount of money for the other
  // kind.
  const label = discount.kind === 'percent' ? `${discount.value}%` : money(discount.value);
  return [
    RULE,
    `Dont remise panier (${label}): ${money(discount.total)} *`,
    `* Remise panier: ${discount.reason ?? ''}`,
  ];
}

function totals(sale: Sale, money: Money): string[] {
  // 'TOTAL:' has 6 characters and gets 13 spaces. A label longer than LABEL_WIDTH would not be cut
  // but would push its amount to the right.
  const row = (label: string, amount: string): string => label.padEnd(LABEL_WIDTH) + money(amount);
  return [
    row('Sous-total:', sale.subtotal),
    row('TVA:', sale.taxTotal),
    row('TOTAL:', sale.total),
    row('Espèces reçues:', sale.cashTendered),
    row('Monnaie rendue:', sale.changeGiven),
    ...(isZeroAmount(sale.receivableAmount) ? [] : [row('Solde client:', sale.receivableAmount)]),
  ];
}
