import { describe, expect, it } from 'vitest';
import {
  addMonths,
  businessDateIn,
  businessDayBoundsUtc,
  daysBetween,
  formatAtOffset,
  formatLocalDateTime,
  formatUtcOffset,
  instantOfLocalDateTime,
  isLocalDateTime,
  isValidTimeZone,
  localDateTimeIn,
  localWeekdayHourIn,
  utcOffsetMinutes,
} from './local-time.ts';

const at = (iso: string) => Date.parse(iso);

describe('a sale is filed under the day on which it was made', () => {
  it.each([
    ['Africa/Lagos', '2024-07-02T00:30'],
    ['UTC', '2024-07-01T23:30'],
    ['Africa/Bamako', '2024-07-01T23:30'],
    ['Asia/Kathmandu', '2024-07-02T05:15'],
    ['America/New_York', '2024-07-01T19:30'],
  ])('in %s it is %s', (zone, local) => {
    const instant = at('2024-07-01T23:30:00Z');
    expect(localDateTimeIn(zone, instant)).toBe(local);
    expect(businessDateIn(zone, new Date(instant))).toBe(local.slice(0, 10));
  });

  it('midnight on the platform clock is hour 0', () => {
    expect(localDateTimeIn('America/New_York', at('2024-01-01T05:00:00Z'))).toBe('2024-01-01T00:00');
  });
});

describe('no sale falls between two business days when the clock changes', () => {
  it.each([
    ['Europe/Paris', '2024-03-31', '2024-03-30T23:00:00.000Z', '2024-03-31T22:00:00.000Z'],
    ['Europe/Paris', '2024-10-27', '2024-10-26T22:00:00.000Z', '2024-10-27T23:00:00.000Z'],
    ['Africa/Casablanca', '2026-02-15', '2026-02-14T23:00:00.000Z', '2026-02-16T00:00:00.000Z'],
    ['Pacific/Kiritimati', '2024-01-01', '2023-12-31T10:00:00.000Z', '2024-01-01T10:00:00.000Z'],
    ['Etc/GMT+12', '2024-01-01', '2024-01-01T12:00:00.000Z', '2024-01-02T12:00:00.000Z'],
    ['Asia/Kathmandu', '2024-01-01', '2023-12-31T18:15:00.000Z', '2024-01-01T18:15:00.000Z'],
    // Midnight itself was skipped.
    ['Africa/Cairo', '2024-04-26', '2024-04-25T22:00:00.000Z', '2024-04-26T21:00:00.000Z'],
  ])('%s on %s', (zone, day, start, end) => {
    expect(businessDayBoundsUtc(zone, day)).toEqual({ start, end });
  });

  it('a text that is no date is refused', () => {
    expect(() => businessDayBoundsUtc('UTC', 'today')).toThrow(RangeError);
  });
});

describe('a price window opens at the minute that the shop wrote down', () => {
  it.each([
    ['an ordinary time', 'Europe/Paris', '2024-07-01T12:34', '2024-07-01T10:34:00Z'],
    ['a skipped time is the end of the gap', 'Europe/Paris', '2024-03-31T02:30', '2024-03-31T01:00:00Z'],
    ['a repeated time is the first of both', 'Europe/Paris', '2024-10-27T02:30', '2024-10-27T00:30:00Z'],
    ['a zone of the platform', 'Asia/Kathmandu', '2024-07-01T12:34', '2024-07-01T06:49:00Z'],
  ])('%s', (_, zone, local, iso) => {
    expect(instantOfLocalDateTime(zone, local)).toBe(at(iso));
    expect(instantOfLocalDateTime(zone, local)).toBe(at(iso));
  });

  it('a malformed time is refused', () => {
    expect(() => instantOfLocalDateTime('UTC', '2024-02-30T10:00')).toThrow(
      'not a local date-time YYYY-MM-DDTHH:MM: 2024-02-30T10:00',
    );
  });

  it.each([
    ['2024-02-29T23:59', true],
    ['2100-02-29T10:00', false],
    ['1999-12-31T23:59', false],
    ['2201-01-01T00:00', false],
    ['2024-01-01T24:00', false],
    ['2024-01-01T10:00:00', false],
    [20240101, false],
  ])('%j is a real local date-time: %s', (value, real) => {
    expect(isLocalDateTime(value)).toBe(real);
  });
});

it('a zone that no clock follows is refused before it is stored', () => {
  const zones = ['Africa/Casablanca', 'Africa/Bamako', 'Mars/Olympus', ' ', null];
  expect(zones.map(isValidTimeZone)).toEqual([true, true, false, false, false]);
  expect(utcOffsetMinutes('Africa/Bamako', 0)).toBe(0);
  expect(utcOffsetMinutes('Asia/Kathmandu', at('2024-07-01T00:00:59.999Z'))).toBe(345);
  expect(() => utcOffsetMinutes('Mars/Olympus')).toThrow(RangeError);
});

it('printed times are those of the shop', () => {
  expect([0, -90, 330].map(formatUtcOffset)).toEqual(['+00:00', '-01:30', '+05:30']);
  expect(formatLocalDateTime('Europe/Paris', '2024-07-01T22:05:59.999Z')).toBe('02/07/2024 00:05');
  expect(formatAtOffset('2024-07-01T23:30:59.999Z', 60)).toBe('02/07/2024 00:30');
  expect(localWeekdayHourIn('Africa/Lagos', at('2024-07-07T20:15:00Z'))).toEqual({ weekday: 7, hour: 21 });
});

it('counts the days between two dates, whichever comes first', () => {
  expect(daysBetween('2026-03-01', '2026-03-31')).toBe(30);
  expect(daysBetween('2026-03-31', '2026-03-01')).toBe(-30);
});

it('refuses to add months to what is no date', () => {
  expect(() => addMonths('31/01/2026', 1)).toThrow(new RangeError('invalid date 31/01/2026 (YYYY-MM-DD)'));
});
