import { useState } from 'react';
import { newUuid } from '../../api/new-uuid.ts';
import { sessionStore } from '../../shell/storage.ts';

export interface RequestMemo {
  /** The same id while the same is asked, so that the kitchen hears of it once however often an answer gets lost. */
  idFor: (request: unknown) => string;
  forget: () => void;
}

/** Like the ticket, it outlives a reload of the page. */
export function useRequestMemo(): RequestMemo {
  return useState(requestMemo)[0];
}

function requestMemo(): RequestMemo {
  let kept = sessionStore.readJson('kavru.cafe.request.v1') as { key: string; requestId: string } | null;
  return {
    idFor(request) {
      const key = JSON.stringify(request);
      if (kept?.key !== key) kept = { key, requestId: newUuid() };
      sessionStore.write('kavru.cafe.request.v1', JSON.stringify(kept));
      return kept.requestId;
    },
    forget() {
      kept = null;
      sessionStore.remove('kavru.cafe.request.v1');
    },
  };
}
