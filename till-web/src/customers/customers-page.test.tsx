import { expect, it } from 'vitest';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import CustomersPage from './customers-page.tsx';

const screen = testScreen();

it.each([
  ['0612000005', ['Ali', 'Omar', 'Zoé']],
  ['06 12 00 00 05', ['Ali', 'Omar', 'Zoé']],
  ['ali', ['Ali']],
  ['0612000006', []],
  ['zoe', ['Zoé']],
  ['احمد', ['أحمد']],
  ['٠٦٧٧', ['أحمد']],
])('finds under %s whoever has that number, also without its zero or with blanks', async (wanted, names) => {
  const phones = { Ali: '612000005', Omar: '06 12 00 00 05', Zoé: '+212612000005', Sara: null, أحمد: '٠٦٧٧' };
  const customers = Object.entries(phones).map(([displayName, phone]) => ({
    customerId: displayName,
    displayName,
    phone,
    balance: '0.00',
  }));
  scriptedTill({ 'GET /api/customers': customers, 'GET /api/customer-groups': { groups: [] } });
  await screen.draw(<CustomersPage />);
  await screen.write('Rechercher', wanted);
  expect(Object.keys(phones).filter((name) => screen.text().includes(name))).toEqual(names);
});
