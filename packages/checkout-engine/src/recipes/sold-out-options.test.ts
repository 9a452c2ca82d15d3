/*
 * Checks that a sold-out mark holds for just one option, shop and business date, and that it can
 * be withdrawn the same day.
 */
import { openRecipeCafe } from '@kavru/tests/support/recipe-cafe';
import { expect, test } from 'vitest';

const [TODAY, TOMORROW] = ['2026-01-15', '2026-01-16'];

test('an option is sold out on its own, in its shop, until the day ends or somebody says otherwise', () => {
  const { engine, tenantId, atTill, oat, large } = openRecipeCafe();
  const mark = (soldOut: boolean) =>
    engine.setOptionSoldOut({ ...atTill, optionId: oat, soldOut, businessDate: TODAY });
  mark(true);
  expect(engine.isOptionSoldOut(tenantId, oat, TODAY)).toBe(true);
  // Each query differs from the mark in one key; an unknown option answers false instead of
  // throwing.
  expect([
    engine.isOptionSoldOut(tenantId, oat, TOMORROW),
    engine.isOptionSoldOut(tenantId, large, TODAY),
    engine.isOptionSoldOut(tenantId, 'unknown', TODAY),
    engine.isOptionSoldOut('another shop', oat, TODAY),
  ]).not.toContain(true);
  mark(false);
  expect(engine.isOptionSoldOut(tenantId, oat, TODAY)).toBe(false);
});
