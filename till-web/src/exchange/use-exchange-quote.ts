import { useEffect, useState } from 'react';
import { errorMessage } from '../api/error-text.ts';
import type { ExchangeQuote } from '../api/records/returns.ts';
import { tillApi } from '../api/till-api.ts';
import type { ExchangeLines } from './exchange-request.ts';

/** Several quick touches make one question to the engine. */
const QUIET_MS = 150;

interface Answer {
  asked: string;
  quote: ExchangeQuote | null;
  error: string | null;
}

/**
 * What the exchange comes to, asked anew whenever its lines change. The last answer stays in sight while the next
 * one is on its way, but only with a `current` one may money change hands.
 */
export function useExchangeQuote(originalSaleId: string, lines: ExchangeLines | null) {
  const asked = lines && JSON.stringify(lines);
  const [answer, setAnswer] = useState<Answer | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text holds everything that is sent.
  useEffect(() => {
    if (!lines || !asked) {
      setAnswer(null);
      return;
    }
    let overtaken = false;
    const keep = (result: Omit<Answer, 'asked'>) => {
      if (!overtaken) setAnswer({ asked, ...result });
    };
    const timer = setTimeout(() => {
      tillApi.quoteExchange({ originalSaleId, ...lines }).then(
        (quote) => keep({ quote, error: null }),
        (failure: unknown) => keep({ quote: null, error: errorMessage(failure) }),
      );
    }, QUIET_MS);
    return () => {
      overtaken = true;
      clearTimeout(timer);
    };
  }, [originalSaleId, asked]);

  const shown = asked ? answer : null;
  return {
    quote: shown?.quote ?? null,
    error: shown?.error ?? null,
    current: Boolean(shown?.quote) && shown?.asked === asked,
  };
}
