/*
 * Quotes an exchange through the till API with the lines' JSON text as the question, so equal
 * lines in a new object stay the same question.
 */
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import { useQuietQuestion } from '../../ui/sending/quiet-question.ts';
import type { ExchangeLines } from './exchange-request.ts';

const QUIET_MS = 150;

/** What the exchange comes to. Only with a `current` answer may money change hands. */
export function useExchangeQuote(originalSaleId: string, lines: ExchangeLines | null) {
  const [attempt, setAttempt] = useState(1);
  const { answer, error, current } = useQuietQuestion(
    lines && JSON.stringify(lines),
    () => tillApi.quoteExchange({ originalSaleId, ...lines! }),
    { quietMs: QUIET_MS, attempt },
  );
  return {
    quote: error === null ? answer : null,
    error,
    current,
    // The lines stay the same on a retry; the higher count tells the attempts apart.
    retry: () => setAttempt((count) => count + 1),
  };
}
