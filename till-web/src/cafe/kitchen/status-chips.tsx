/*
 * Draws two small kitchen badges: one takes its words and tone from kitchenStatusChip, the other
 * is fixed.
 */
import { IconCheck } from '@tabler/icons-react';
import type { StationStatus } from '../../api/records/cafe.ts';
import { translate } from '../../language/translate.ts';
import { Badge } from '../../ui/notices.tsx';
import { kitchenStatusChip, type StationLabels } from './delivery-texts.ts';

/**
 * The class lets a long station text wrap inside the badge; its exclamation mark makes it win over
 * the badge's own whitespace rule.
 */
export function StationChip({ entry, labels }: { entry: StationStatus; labels: StationLabels }) {
  const { text, tone } = kitchenStatusChip(entry, labels);
  return (
    <Badge tone={tone} className="whitespace-normal!">
      {text}
    </Badge>
  );
}

export function ReadyChip() {
  return (
    <Badge tone="ok">
      <IconCheck aria-hidden size={14} />
      {translate('Prêt')}
    </Badge>
  );
}
