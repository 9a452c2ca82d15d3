import { describe, expect, it } from 'vitest';
import { receiptLine, receiptOf } from '../testing/documents.ts';
import { receiptShareText, whatsAppLink, whatsAppNumber } from './whatsapp.ts';

describe('the receipt reaches the customer and nobody else', () => {
  it.each([
    ['06 12 34 56 78', 'MA', '212612345678'],
    ['612345678', 'MA', '212612345678'],
    ['+212 (6) 12-34.56/78', 'MA', '212612345678'],
    ['00212612345678', 'SN', '212612345678'],
    ['+212 0612345678', 'MA', '212612345678'],
    ['+33 6 12 34 56 78', 'MA', '33612345678'],
    ['+221 77 123 45 67', 'SN', '221771234567'],
    // The same digits belong to a stranger in Morocco.
    ['0612345678', 'SN', null],
    ['771234567', 'SN', null],
    ['412345678', 'MA', null],
    ['0412345678', 'MA', null],
    ['212612345678', 'MA', null],
    ['+212412345678', 'MA', null],
    ['+1234567890123456', 'MA', null],
    ['06 12 34 56 7a', 'MA', null],
    ['+', 'MA', null],
    ['', 'MA', null],
  ])('%s typed in %s', (typed, country, number) => {
    expect(whatsAppNumber(typed, country)).toBe(number);
  });

  it('has the whole text in the address', () => {
    expect(whatsAppLink('212612345678', 'Thé & café #1\n*5,00*')).toBe(
      'https://wa.me/212612345678?text=Th%C3%A9%20%26%20caf%C3%A9%20%231%0A*5%2C00*',
    );
  });
});

it('tells what was bought and what was paid, tip included', () => {
  const text = receiptShareText(
    receiptOf({
      lines: [
        receiptLine,
        { ...receiptLine, nameFr: 'Tomates', unit: 'kg', quantity: '0.500', lineTotal: '12.00' },
      ],
      total: '49.00',
      tip: { method: 'cash', amount: '5.00', totalPaid: '54.00' },
      loyaltyPoints: 4,
      receivableAmount: '10.00',
    }),
  );
  expect(text.split('\n')).toEqual([
    '*Épicerie Atlas*',
    'Reçu N° T-000123 · 30/03/2025 11:04',
    '',
    '2 × Thé vert : 37,00',
    '0,5 × Tomates : 12,00',
    '',
    '*TOTAL : 54,00 MAD*',
    'Ajouté au crédit client : 10,00 MAD',
    'Points fidélité gagnés : 4',
    '',
    'Merci de votre visite !',
  ]);
});
