export interface SampleCustomer {
  name: string;
  lastSaleAt: string;
  balance: string;
}

const FIRST_NAMES = ['Salma', 'Youssef', 'Aïcha', 'Moussa', 'Khadija', 'Omar'];
const LAST_NAMES = ['El Idrissi', 'Diop', 'Benali', 'Traoré', 'Alaoui'];

const CUSTOMERS: SampleCustomer[] = LAST_NAMES.flatMap((last) =>
  FIRST_NAMES.map((first) => `${first} ${last}`),
).map((name, place) => ({
  name,
  lastSaleAt: new Date(Date.UTC(2026, 2, 30 - place, 9, place * 17)).toISOString(),
  balance: place % 3 === 1 ? '0.00' : `${((place + 3) * 379) % 2400}.50`,
}));

const aMoment = () => new Promise<void>((resolve) => setTimeout(resolve, 400));

/** Stands in for the till on the model pages: it takes a moment, and keeps nothing. */
export const sampleApi = {
  customers: () => aMoment().then(() => CUSTOMERS),
  saveCustomer: (_customer: object) => aMoment(),
  deleteCustomer: aMoment,
};
