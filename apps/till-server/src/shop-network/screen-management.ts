import type { StaffRequest } from '@kavru/checkout-engine/context-types';
import type { ScreenShape } from '@kavru/checkout-engine/kitchen/routing/screen-shape';
import { throwBadInputAs400 } from '../http/bad-input.ts';
import type { Till } from '../http/route-context.ts';

/** What a manager does alike for kitchen screens and for customers' tablets. */
export function screenManagement({ engine, config, screens }: Till) {
  const { deviceEpoch } = config;

  /** Runs a manager's action in the name of this till. The pages of the screens expect a bad value as 400. */
  const asManager = <Result>(
    actor: StaffRequest,
    act: (manager: StaffRequest & { deviceEpoch: string }) => Result,
  ) => {
    try {
      return act({ ...actor, deviceEpoch });
    } catch (error) {
      throwBadInputAs400(error);
    }
  };

  return {
    asManager,

    /** The only answer that ever holds the code. */
    issueCode(actor: StaffRequest, shape: ScreenShape) {
      const issued = asManager(actor, (manager) => engine.issueKdsPairingCode({ ...manager, ...shape }));
      const { addresses, port } = screens.status();
      return { ...issued, addresses, port };
    },

    cancelCode: (actor: StaffRequest) => asManager(actor, (manager) => engine.cancelKdsPairingCode(manager)),

    confirm(actor: StaffRequest, screenId: string) {
      const { addresses } = screens.status();
      return asManager(actor, (manager) => engine.confirmKdsScreen({ ...manager, screenId, addresses }));
    },

    refuse(actor: StaffRequest, screenId: string): void {
      asManager(actor, (manager) => engine.refuseKdsScreen({ ...manager, screenId }));
      screens.presence.forget(screenId);
    },

    revoke(actor: StaffRequest, screenId: string): void {
      asManager(actor, (manager) => engine.revokeKdsScreen({ ...manager, screenId }));
      screens.presence.forget(screenId);
    },
  };
}
