import { hideEmails } from './redaction.ts';

const AUTHORIZATION = /\b(Bearer|Basic)\s+[A-Za-z0-9._~+/=-]+/gi;

const SECRET_WORD = 'password|passwd|token|secret|api[_-]?key|credential|authorization|cookie|totp';
const KEY = `(?:(?<![\\w-])[\\w-]*(?:${SECRET_WORD})[\\w-]*|\\b(?:pin|pwd)\\b)`;
const VALUE = [`"(?:[^"\\\\]|\\\\.)*"?`, `'(?:[^'\\\\]|\\\\.)*'?`, '(?!\\[secret\\])[^\\s",;&}\\]]+'].join(
  '|',
);
const KEY_AND_VALUE = new RegExp(`(${KEY}["']?\\s*[:=]\\s*)(?:${VALUE})`, 'gis');

/** Takes passwords, keys and tokens out of a text that will be kept. What is hidden already stays as it is. */
export function scrubSecrets(text: string): string {
  return hideEmails(text.replace(AUTHORIZATION, '$1 [secret]').replace(KEY_AND_VALUE, '$1[secret]'));
}
