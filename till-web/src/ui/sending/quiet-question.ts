import { useEffect, useState } from 'react';
import { ASK_AGAIN_MS } from '../../api/api-data.ts';
import { isRefusal } from '../../api/request.ts';
import { errorMessage } from '../../refusals/error-text.ts';

export interface QuietAnswer<Answer> {
  /** The last good answer. It stays while a newer one is on its way, and when that one fails. */
  answer: Answer | null;
  /** Why the last question failed, ready to show. */
  error: string | null;
  /** Whether the answer is to what is asked now. */
  current: boolean;
}

interface Known<Answer> {
  asked: string | null;
  answer: Answer | null;
  error: string | null;
}

const NOTHING = { asked: null, answer: null, error: null };

/**
 * Asks the engine about what is being typed or touched, once that has paused: several quick touches make one question,
 * and an answer that was overtaken by a newer question is dropped. `question` holds everything that is asked as text;
 * `null` asks nothing and forgets what was known.
 */
export function useQuietQuestion<Answer>(
  question: string | null,
  ask: () => Promise<Answer>,
  { quietMs, attempt = 1 }: { quietMs: number /** Another one asks the same again. */; attempt?: number },
): QuietAnswer<Answer> {
  const [known, setKnown] = useState<Known<Answer>>(NOTHING);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text says everything that `ask` asks.
  useEffect(() => {
    if (question === null) {
      setKnown(NOTHING);
      return;
    }
    let overtaken = false;
    const send = () =>
      ask().then(
        (answer) => {
          if (!overtaken) setKnown({ asked: question, answer, error: null });
        },
        (failure: unknown) => {
          if (overtaken) return;
          setKnown((last) => ({ ...last, error: errorMessage(failure) }));
          if (!isRefusal(failure)) timer = setTimeout(send, ASK_AGAIN_MS);
        },
      );
    let timer = setTimeout(send, quietMs);
    return () => {
      overtaken = true;
      clearTimeout(timer);
    };
  }, [question, attempt]);

  const { asked, answer, error } = question === null ? NOTHING : known;
  return { answer, error, current: answer !== null && error === null && asked === question };
}
