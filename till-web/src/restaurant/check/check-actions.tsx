/*
 * Draws the buttons at the foot of a table's ticket. Before there is an order only the send button
 * stands here; afterwards SentCheckActions adds the calls to the kitchen, the bill and the further
 * operations. The cafe controller supplies the state of the order and useCheckCalls the requests,
 * whose busy flag bars the calling buttons together.
 */
import { presentCourses } from '@kavru/domain/cafe/table-service';
import { IconDotsVertical } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import { courseName } from '../../cafe/service-texts.ts';
import { SendNotices } from '../../cafe/ticket/send-to-kitchen-bar.tsx';
import { translate } from '../../language/translate.ts';
import type { SendButtonProps } from '../../selling/cafe/cafe-controller.ts';
import { Button, type ButtonProps } from '../../ui/buttons/button.tsx';
import { lazyPart } from '../../ui/lazy-page.tsx';
import type { CheckProps, SentCheckProps } from './check-props.ts';
import { PreBillDialog } from './pre-bill.tsx';
import { useCheckCalls } from './use-check-calls.ts';
import { VoidReasonDialog } from './void-reason-dialog.tsx';

/**
 * Loaded only when it is first drawn, so the ticket does not wait for the code of the operations.
 */
const CheckOperationsDialog = lazyPart(
  async () => (await import('../operations/check-operations-dialog.tsx')).CheckOperationsDialog,
);

/** The foot of a table's ticket. It grows upwards, so what comes and goes stands above what is pressed most. */
export function CheckActions({ cafe, table, sendButton }: CheckProps & { sendButton: SendButtonProps }) {
  const { editing, error, moneyFields, somethingToSend, voidPrompt } = cafe;
  const send = (
    <Button
      size="touch"
      variant={somethingToSend ? 'primary' : 'secondary'}
      className={editing ? 'px-2 text-sm low:px-1 low:text-xs' : ''}
      {...sendButton}
    >
      {translate('Envoyer')}
    </Button>
  );
  // While the reason for a cancellation is being asked, the error is withheld from the notices
  // behind that dialog.
  return (
    <div className="grid grid-cols-1 gap-1.5 pb-0.5">
      <SendNotices cafe={{ editing, error: voidPrompt ? null : error, moneyFields }} />
      {editing ? <SentCheckActions cafe={cafe} table={table} orderId={editing.orderId} send={send} /> : send}
      {voidPrompt && <VoidReasonDialog cafe={cafe} />}
    </div>
  );
}

function SentCheckActions({ send, ...check }: SentCheckProps & { send: ReactNode }) {
  const { courses, changed, mayServeTable, editing, basket } = check.cafe;
  const calls = useCheckCalls(check.cafe, check.orderId);
  const [operating, setOperating] = useState(false);
  const barred = !mayServeTable || calls.busy;
  // Three cases follow from this: without courses the button shows an ellipsis, with courses but
  // no next one it says that all is called, and otherwise it names the course. It can be pressed
  // only in the last case.
  const next = courses?.nextCourse;
  // Its last dish may have been cancelled, or have gone to another check.
  const claimed = presentCourses(basket.filter((line) => line.cafeLineId)).filter((course) =>
    courses?.firedCourses.includes(course),
  );
  const isPaid = editing?.status === 'paid';
  const more = translate("Plus d'actions sur l'addition");
  // Shared by the bill and the further operations, both of which wait until changes to the ticket
  // are sent. The title tells why they are barred; calling a course does not depend on it.
  const onceSent = {
    disabled: barred || changed,
    title: changed ? translate("Envoyez d'abord les modifications") : undefined,
  };
  // A paid check loses the operations button and its bill button is disabled, but courses can
  // still be called. The strip of reminders vanishes when no fired course has a dish left.
  return (
    <>
      <div className="on-whole-ticket flex gap-1.5 empty:hidden">
        {claimed.map((course) => (
          <CallButton
            key={course}
            className="min-w-0 flex-1 font-normal text-[0.75rem]! leading-none!"
            disabled={barred}
            onCall={() => calls.refire(course)}
          >
            {translate('Réclamer à nouveau : {course}', { course: courseName(course) })}
          </CallButton>
        ))}
      </div>
      <div className="grid gap-1.5 low:flex">
        <div className="grid grow grid-cols-[3fr_4fr_3fr] gap-1.5 low:grid-cols-[auto_1fr_auto]">
          {send}
          {/* In lines of one length, the second would begin with the colon. */}
          <CallButton
            className="text-wrap!"
            disabled={barred || calls.nextIsUnread || !next}
            onCall={() => next && calls.fire(next)}
          >
            {next
              ? translate('Réclamer : {course}', { course: courseName(next) })
              : courses
                ? translate('Tout est réclamé')
                : '…'}
          </CallButton>
          <CallButton {...onceSent} disabled={onceSent.disabled || isPaid} onCall={calls.printBill}>
            {translate('Addition')}
          </CallButton>
        </div>
        {/* In a low window, a line of its own would take the place of a dish. */}
        {!isPaid && (
          <CallButton
            {...onceSent}
            title={onceSent.title ?? more}
            className="on-whole-ticket"
            onCall={() => setOperating(true)}
          >
            <IconDotsVertical aria-hidden size={20} className="hidden low:block" />
            <span className="low:sr-only">{more}</span>
          </CallButton>
        )}
      </div>
      {calls.preBill && <PreBillDialog bill={calls.preBill} onClose={calls.closePreBill} />}
      {operating && <CheckOperationsDialog {...check} onClose={() => setOperating(false)} />}
    </>
  );
}

/** The till answers between the two taps of a double tap: the second would call for the next course, or more paper. */
function CallButton({ onCall, className = '', ...button }: ButtonProps & { onCall: () => unknown }) {
  // The click event is not handed on, so a function such as calls.printBill is called without
  // arguments. The remaining props are spread last and therefore win over the defaults above them;
  // className is taken out beforehand so that it adds to the classes instead of replacing them.
  return (
    <Button
      size="touch"
      wrap
      className={`px-1.5 text-sm low:px-1 low:text-xs ${className}`}
      data-sends
      onClick={() => onCall()}
      {...button}
    />
  );
}
