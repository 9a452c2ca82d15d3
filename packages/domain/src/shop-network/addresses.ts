import { unb64 } from './base64url.ts';

const NAME_BYTES = 6;

export function isPrivateIPv4(address: string, allowLoopback = false): boolean {
  if (!/^\d{1,3}(\.\d{1,3}){3}$/.test(address)) return false;
  const groups = address.split('.').map(Number);
  if (groups.some((group) => group > 255)) return false;
  const [first, second] = groups as [number, number];
  if (first === 127) return allowLoopback;
  return first === 10 || (first === 172 && second >= 16 && second <= 31) || (first === 192 && second === 168);
}

/** With ".local" behind it, the name under which a till is found whatever its address. */
export function lanLocalName(hubId: string): string {
  const start = [...(unb64(hubId) ?? [])].slice(0, NAME_BYTES);
  return `kavru-${start.map((byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}
