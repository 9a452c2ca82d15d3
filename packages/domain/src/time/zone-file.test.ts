import { describe, expect, it } from 'vitest';
import { TZIF_BASE64 } from './zone-data.generated.ts';
import {
  BUILT_IN_TIME_ZONES,
  builtInOffsetMinutes,
  footerOffset,
  isBuiltInZone,
  parse,
  parsePosix,
  ruleInstant,
} from './zone-file.ts';

const offset = (zone: string, iso: string) => builtInOffsetMinutes(zone, Date.parse(iso));

describe('every device of the shop reads the same clock', () => {
  it.each([
    ['Europe/Paris', '2024-03-31T00:59:59.999Z', 60],
    ['Europe/Paris', '2024-03-31T01:00:00Z', 120],
    ['Europe/Paris', '2024-10-27T00:59:59Z', 120],
    ['Europe/Paris', '2024-10-27T01:00:00Z', 60],
    ['Europe/Paris', '2090-07-01T00:00:00Z', 120],
    ['Asia/Kolkata', '2026-01-01T00:00:00Z', 330],
    // Morocco went back by an hour for Ramadan, every year at another date, and in September 2026 for good.
    ['Africa/Casablanca', '2026-02-01T00:00:00Z', 60],
    ['Africa/Casablanca', '2026-03-01T00:00:00Z', 0],
    ['Africa/Casablanca', '2026-04-01T00:00:00Z', 60],
    ['Africa/Casablanca', '2026-12-01T00:00:00Z', 0],
    // Local mean time from before the first transition, although the footer says otherwise.
    ['Africa/Abidjan', '1900-01-01T00:00:00Z', -16],
    ['Etc/UTC', '2026-01-01T00:00:00Z', 0],
    ['GMT', '1900-01-01T00:00:00Z', 0],
    // These go to the platform, even where the public database links them to a built-in zone.
    ['Africa/Ouagadougou', '2026-01-01T00:00:00Z', null],
    ['utc', '2026-01-01T00:00:00Z', null],
    ['constructor', '2026-01-01T00:00:00Z', null],
  ])('%s at %s: %s minutes', (zone, iso, minutes) => {
    expect(offset(zone, iso)).toBe(minutes);
  });

  it('the zones of the shops are there', () => {
    expect(BUILT_IN_TIME_ZONES).toHaveLength(12);
    expect(BUILT_IN_TIME_ZONES.every(isBuiltInZone)).toBe(true);
  });

  it('a zone with summer time agrees with the platform on every day of forty years', () => {
    const platform = new Intl.DateTimeFormat('en-US', {
      timeZone: 'Europe/Madrid',
      timeZoneName: 'longOffset',
    });
    for (let day = Date.UTC(1990, 0, 1); day < Date.UTC(2030, 0, 1); day += 86_400_000) {
      const hours = builtInOffsetMinutes('Europe/Madrid', day)! / 60;
      expect(platform.format(day)).toContain(`GMT+0${hours}:00`);
    }
  });
});

describe('a damaged rule is never used in part', () => {
  const paris = Uint8Array.from(atob(TZIF_BASE64['Europe/Paris']), (c) => c.charCodeAt(0));

  it('a file that is cut or foreign is none', () => {
    expect(parse(paris)).not.toBeNull();
    expect(parse(paris.subarray(0, 1000))).toBeNull();
    expect(parse(paris.subarray(1))).toBeNull();
    expect(parse(new Uint8Array())).toBeNull();
  });

  it('a file whose footer cannot be read is none', () => {
    const text = String.fromCharCode(...paris).replace(
      'CET-1CEST,M3.5.0,M10.5.0/3',
      'CET-1CEST,J0060,J0300/003X',
    );
    expect(parse(Uint8Array.from(text, (c) => c.charCodeAt(0)))).toBeNull();
  });

  it.each([
    ['CET-1', { std: 3600 }],
    ['<+01>-1', { std: 3600 }],
    ['UTC0', { std: 0 }],
    ['IST-5:30', { std: 19_800 }],
    ['EST5EDT', null],
    ['EST5EDT,J60,J300', null],
    ['EST5EDT,M3.2.0', null],
    ['<+01-1', null],
    ['AB1', null],
    ['CET', null],
    ['', null],
  ])('the footer %j', (text, rule) => {
    expect(parsePosix(text)).toEqual(rule);
  });

  it('summer time with all its parts', () => {
    expect(parsePosix('AAA3BBB2:30,M10.2.6/-1,M3.5.0/24:30')).toEqual({
      std: -10_800,
      dst: -9000,
      start: { month: 10, week: 2, weekday: 6, time: -3600 },
      end: { month: 3, week: 5, weekday: 0, time: 88_200 },
    });
  });
});

it('summer time south of the equator spans the turn of the year', () => {
  const rule = parsePosix('AEST-10AEDT,M10.1.0,M4.1.0/3')!;
  const hoursAt = (iso: string) => footerOffset(rule, Date.parse(iso) / 1000) / 3600;
  expect(hoursAt('2024-01-15T00:00:00Z')).toBe(11);
  expect(hoursAt('2024-07-15T00:00:00Z')).toBe(10);
  expect(hoursAt('2024-12-31T23:00:00Z')).toBe(11);
});

it('the fifth week of a month is its last', () => {
  const lastSunday = { month: 2, week: 5, weekday: 0, time: 0 };
  expect(ruleInstant(2026, lastSunday, 0)).toBe(Date.parse('2026-02-22T00:00:00Z') / 1000);
});
