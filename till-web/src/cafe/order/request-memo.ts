import { useState } from 'react';
import { newUuid } from '../../base/new-uuid.ts';
import { sessionStore } from '../../base/storage.ts';

export interface RequestMemo {
  /** The same id while the same is asked, so that the kitchen hears of it once however often an answer gets lost. */
  idFor: (request: unknown) => string;
  /** Whether this is one of the ids since the last answer that was no refusal. */
  hasAsked: (requestId: string) => boolean;
  forget: () => void;
}

/** Like the ticket, it outlives a reload of the page. */
export function useRequestMemo(): RequestMemo {
  return useState(requestMemo)[0];
}

interface Kept {
  key: string;
  requestId: string;
  /** Of what was asked before it, last first. */
  earlierIds?: string[];
}

const EARLIER_IDS_MAX = 20;

function requestMemo(): RequestMemo {
  let kept = sessionStore.readJson('kavru.cafe.request.v1') as Kept | null;
  const askedIds = () => (kept ? [kept.requestId, ...(kept.earlierIds ?? [])] : []);
  return {
    idFor(request) {
      const key = JSON.stringify(request);
      if (kept?.key !== key)
        kept = { key, requestId: newUuid(), earlierIds: askedIds().slice(0, EARLIER_IDS_MAX) };
      sessionStore.write('kavru.cafe.request.v1', JSON.stringify(kept));
      return kept.requestId;
    },
    hasAsked: (requestId) => askedIds().includes(requestId),
    forget() {
      kept = null;
      sessionStore.remove('kavru.cafe.request.v1');
    },
  };
}
