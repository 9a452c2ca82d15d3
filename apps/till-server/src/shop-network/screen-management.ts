import type { TillRequest } from '@kavru/checkout-engine/context-types';
import type { ScreenShape } from '@kavru/checkout-engine/kitchen/routing/screen-shape';
import type { Till } from '../http/route-context.ts';

/** What a manager does alike for kitchen screens and for customers' tablets. */
export function screenManagement({ engine, shopNetwork }: Till) {
  return {
    /** The only answer that ever holds the code. */
    issueCode(actor: TillRequest, shape: ScreenShape) {
      const issued = engine.issueKdsPairingCode({ ...actor, ...shape });
      const { addresses, port } = shopNetwork.status();
      return { ...issued, addresses, port };
    },

    confirm(actor: TillRequest, screenId: string) {
      const { addresses } = shopNetwork.status();
      return engine.confirmKdsScreen({ ...actor, screenId, addresses });
    },

    refuse(actor: TillRequest, screenId: string): void {
      engine.refuseKdsScreen({ ...actor, screenId });
      shopNetwork.presence.forget(screenId);
    },

    revoke(actor: TillRequest, screenId: string): void {
      engine.revokeKdsScreen({ ...actor, screenId });
      shopNetwork.presence.forget(screenId);
    },
  };
}
