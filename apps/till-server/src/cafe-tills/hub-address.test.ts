import { expect, test } from 'vitest';
import { parseHubAddress } from './hub-address.ts';

test.each([
  ['192.168.1.20', '192.168.1.20', 4318],
  [' 10.0.0.5:443 ', '10.0.0.5', 443],
  ['010.0.0.1', '10.0.0.1', 4318],
  ['192.168.001.020', '192.168.1.20', 4318],
])('"%s" is %s at port %i', (typed, host, port) => {
  expect(parseHubAddress(typed)).toEqual({ host, port });
});

test.each([
  '172.32.0.1',
  '8.8.8.8',
  '012.0.0.1',
  '192.168.1.300',
  '192.168.1.2:0',
  '127.0.0.1',
  'hub.local',
  7,
])('%s is no hub of this shop', (typed) =>
  expect(() => parseHubAddress(typed)).toThrow('the hub address must be'),
);
