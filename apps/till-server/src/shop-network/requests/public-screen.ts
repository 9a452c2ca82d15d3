import type { KdsScreen } from '@kavru/checkout-engine/kitchen/screens/screen-record';

type PublicScreen = Pick<KdsScreen, 'screenId' | 'kind' | 'stations' | 'label'>;

/** What a device is told about itself. */
export function publicScreen({ screenId, kind, stations, label }: PublicScreen): PublicScreen {
  return { screenId, kind, stations, label };
}
