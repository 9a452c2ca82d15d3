/**
 * Spells a decimal amount in French words, followed by its currency. The text is split into a
 * whole part and centimes, and the whole part is spelled in groups of three digits, from milliards
 * down to units. Counting a group calls the speller again with a number below 1000, which has no
 * higher groups, so the recursion ends. Input that cannot be spelled throws a RangeError, so a
 * caller gets no partial text.
 */
const FRENCH_UNITS =
  'zéro un deux trois quatre cinq six sept huit neuf dix onze douze treize quatorze quinze seize'.split(' ');
/**
 * Indexed by the tens digit. It stops at sixty because higher numbers are built on sixty or
 * eighty.
 */
const FRENCH_TENS = ['', 'dix', 'vingt', 'trente', 'quarante', 'cinquante', 'soixante'];

/**
 * A sign, a comma, inner spaces or a third decimal do not match.
 */
const AMOUNT = /^([0-9]+)(?:\.([0-9]{1,2}))?$/;
/**
 * The highest group is the milliards, with three digits at most, so 999 999 999 999 is the last
 * number with words.
 */
const FIRST_UNSPELLED = 10 ** 12;

/** As an invoice closes: "mille deux cents dirhams et cinquante centimes". */
export function amountInWords(amount: string, currency: string): string {
  const parts = AMOUNT.exec(amount.trim());
  if (!parts) throw new RangeError(`not an amount: ${amount}`);
  const whole = Number(parts[1]);
  // Padding on the right makes "5" into 50 centimes, not 5. Missing decimals become "00".
  const centimes = Number((parts[2] ?? '').padEnd(2, '0'));
  if (currency === 'XOF' && centimes > 0)
    throw new RangeError(`a franc CFA amount has no centimes: ${amount}`);

  const rest = centimes > 0 ? ` et ${counted(centimes, 'centime')}` : '';
  if (currency === 'MAD') return counted(whole, 'dirham') + rest;
  const words = numberInWords(whole);
  // "de" follows a million or milliard that ends the number: 1000000 francs give "un million de
  // francs CFA", but 1000001 ends in "un" and takes none.
  const of = / (?:million|milliard)s?$/.test(words) ? 'de ' : '';
  const name = currency === 'XOF' ? `${plural('franc', whole)} CFA` : currency;
  return `${words} ${of}${name}${rest}`;
}

/**
 * For 1 080 000 000 the groups are 1, 80, 0 and 0, giving "un milliard quatre-vingts millions".
 * Empty groups yield false and are filtered out. A single thousand is plain "mille", without "un".
 */
export function numberInWords(value: number): string {
  if (!Number.isInteger(value) || value < 0 || value >= FIRST_UNSPELLED)
    throw new RangeError(`cannot spell ${value}`);
  if (value === 0) return 'zéro';
  const group = (size: number) => Math.floor(value / size) % 1000;
  const [milliards, millions, thousands, units] = [group(10 ** 9), group(10 ** 6), group(1000), group(1)];
  return [
    milliards > 0 && counted(milliards, 'milliard'),
    millions > 0 && counted(millions, 'million'),
    thousands > 1 && wordsBelowThousand(thousands, false),
    thousands > 0 && 'mille',
    units > 0 && wordsBelowThousand(units, true),
  ]
    .filter(Boolean)
    .join(' ');
}

/**
 * The plural starts above one, so zero keeps the singular: "zéro dirham".
 */
const plural = (noun: string, count: number) => (count > 1 ? `${noun}s` : noun);
const counted = (count: number, noun: string) => `${numberInWords(count)} ${plural(noun, count)}`;

/** Before "mille", neither "cents" nor "quatre-vingts" takes its s. */
function wordsBelowThousand(value: number, mayBePlural: boolean): string {
  const hundreds = Math.floor(value / 100);
  const rest = value % 100;
  const restWords = rest === 80 && !mayBePlural ? 'quatre-vingt' : wordsBelowHundred(rest);
  if (hundreds === 0) return restWords;
  const hundredWords = hundreds === 1 ? 'cent' : `${FRENCH_UNITS[hundreds]} cent`;
  if (rest > 0) return `${hundredWords} ${restWords}`;
  // Only round hundreds get here: 200 may become "deux cents", while 203 has already returned with
  // a bare "cent".
  return mayBePlural ? plural(hundredWords, hundreds) : hundredWords;
}

/**
 * Expects 0 to 99. For 77 the tens are capped at 6, leaving 17, which is spelled by a further
 * call: "soixante-dix-sept".
 */
function wordsBelowHundred(value: number): string {
  if (value <= 16) return FRENCH_UNITS[value]!;
  if (value === 80) return 'quatre-vingts';
  if (value > 80) return `quatre-vingt-${wordsBelowHundred(value - 80)}`;
  // The seventies go on counting from sixty.
  const tens = Math.min(6, Math.floor(value / 10));
  const rest = value - tens * 10;
  if (rest === 0) return FRENCH_TENS[tens]!;
  // The last digit decides, so 21 and 71 (a rest of 11) both take "et".
  return `${FRENCH_TENS[tens]}${rest % 10 === 1 ? ' et ' : '-'}${wordsBelowHundred(rest)}`;
}
