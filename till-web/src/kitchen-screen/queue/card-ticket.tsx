import type { ReactNode } from 'react';
import { formatQuantity } from '../../format/money.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { KitchenTicketCard } from '../../kitchen-ticket/ticket-card.tsx';
import { TicketLines, TicketRow } from '../../kitchen-ticket/ticket-lines.tsx';
import type { TicketLine } from '../../kitchen-ticket/ticket-view.ts';
import type { KitchenCard } from '../hub/hub-client.ts';
import { kdsTranslate, screenLocale } from '../language/screen-language.ts';
import { type CourseGroup, groupByCourse } from './courses.ts';

export const CHIP = 'rounded-key px-2 py-0.5 font-bold text-lg';

/** Never lit: the other check calls for these dishes, on a card or slip of its own. */
const MOVED_AWAY = { label: 'Autre addition', held: true, made: false, claimedAt: null };

interface CardTicketProps {
  card: KitchenCard;
  formatTime: (instant: string) => string;
}

/** The card's last ticket: a table's by courses, and after a change the whole order below it. */
export function CardTicket({ card, formatTime }: CardTicketProps) {
  const { latest, station, mode, label, restaurant } = card;
  if (!latest) return null;
  const { kind, revision, revisionAt: createdAt, content } = latest;
  return (
    <KitchenTicketCard
      ticket={{ kind, station, revision, createdAt, lines: { mode, label } }}
      orderNumber={orderNumberText(card)}
      locale={screenLocale()}
      size="kds"
      parts="lines"
    >
      {groupByCourse(content.diff, ({ line }) => line, card).map((group) => (
        <Course key={group.course} group={group} formatTime={formatTime}>
          <TicketLines
            diff={group.items}
            kind={kind}
            label={kdsTranslate('Lignes du ticket')}
            brief={Boolean(restaurant)}
          />
        </Course>
      ))}
      {kind === 'modified' && <FullOrderBlock card={card} formatTime={formatTime} />}
      {kind === 'new' && content.lines.length === 0 && !content.movedAway && <NothingLeft />}
      {content.movedAway && (
        <Course group={MOVED_AWAY} formatTime={formatTime}>
          <Dishes lines={content.movedAway} />
        </Course>
      )}
    </KitchenTicketCard>
  );
}

/** Everything was taken off the order, or has gone to another check whose card has it. */
function NothingLeft() {
  return <p className="text-xl">(plus rien pour ce poste)</p>;
}

function FullOrderBlock({ card, formatTime }: CardTicketProps) {
  const groups = groupByCourse(card.latest?.content.lines ?? [], (line) => line, card);
  return (
    <div className="mt-1 flex flex-col gap-2 border-on-night-soft border-t border-dashed pt-2 [--arabic:20px] [--choice:20px] [--line:24px]">
      <p className="font-bold text-lg text-on-night-soft">COMMANDE COMPLÈTE :</p>
      {groups.length === 0 && <NothingLeft />}
      {groups.map((group) => (
        <Course key={group.course} group={group} formatTime={formatTime}>
          <Dishes lines={group.items} />
        </Course>
      ))}
    </div>
  );
}

function Dishes({ lines }: { lines: readonly TicketLine[] }) {
  return (
    <ul className="flex flex-col gap-1">
      {lines.map((line) => (
        <TicketRow key={line.cafeLineId} count={`${formatQuantity(line.quantity)} ×`} line={line} brief />
      ))}
    </ul>
  );
}

function Course(
  props: Pick<CardTicketProps, 'formatTime'> & {
    group: Pick<CourseGroup<unknown>, 'label' | 'held' | 'made' | 'claimedAt'>;
    children: ReactNode;
  },
) {
  const { label, held, made, claimedAt } = props.group;
  return (
    <div className={held || made ? 'opacity-60' : ''}>
      {label && (
        <p className="mb-1 flex flex-wrap items-center justify-between gap-2 border-on-night/30 border-b pb-1 font-bold text-xl">
          <bdi>{held ? `${kdsTranslate('À SUIVRE')} : ${kdsTranslate(label)}` : kdsTranslate(label)}</bdi>
          {made && <bdi className={`${CHIP} bg-on-night/15`}>✓ {kdsTranslate('Prêt')}</bdi>}
          {claimedAt && !made && (
            <bdi className={`${CHIP} bg-signal-warn text-ink`}>
              {kdsTranslate('RÉCLAMÉ {time}', { time: props.formatTime(claimedAt) })}
            </bdi>
          )}
        </p>
      )}
      {props.children}
    </div>
  );
}
