import { CafePackDisabledError } from '@kavru/checkout-engine/cafe/pack-switch';
import type { Till } from '../http/route-context.ts';

/** The `first` of a café route: a till that is no café says so before it looks at what was sent. */
export function needsCafePack({ engine, config }: Till): () => void {
  return () => {
    if (!engine.getCafeSetting(config.tenantId).enabled) throw new CafePackDisabledError();
  };
}
