import { expect, it } from 'vitest';
import { areas, CheckoutEngine } from './checkout-engine.ts';

it('lets no area replace the method of another', () => {
  const joined = new Map(Object.entries(Object.getOwnPropertyDescriptors(CheckoutEngine.prototype)));
  const replaced = Object.values(areas)
    .flatMap((methods) => Object.entries<unknown>(methods))
    .filter(([name, method]) => joined.get(name)?.value !== method);
  expect(replaced).toEqual([]);
});
