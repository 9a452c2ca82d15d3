/*
 * Exercises the approval dialog, the reset of a colleague's PIN and the check of a new PIN against
 * a scripted till that answers requests from a table of routes. One `screen` draws and drives both
 * dialogs, while helpers open them and fill in their forms. The assertions look at the text on the
 * screen, the requests recorded in `asked` and the arguments of the callbacks. Request bodies are
 * compared whole, so a field added to one of them makes a test fail.
 */
import { act } from 'react';
import { describe, expect, it, vi } from 'vitest';
import type { Role, SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { ApprovalDialog, type ApprovalSubject } from './approval-dialog.tsx';
import { checkNewPin, ResetStaffPinDialog } from './pin-dialogs.tsx';

const screen = testScreen();

/**
 * The display name equals the id, so a test can expect 'Salma' both on a button and as
 * `approverStaffId`. `more` is spread last and can replace a default.
 */
const person = (staffId: string, role: Role, more: object = {}) => ({
  staffId,
  displayName: staffId,
  role,
  mfaEnrolled: true,
  ...more,
});
/**
 * Nadia is a cashier by `role` but has rights from a custom role. In the cases below she is
 * offered for a return, while `loyalty.redeem` does not get her offered for many points.
 */
const staff = [
  person('Salma', 'owner'),
  person('Youssef', 'admin'),
  person('Karim', 'cashier'),
  person('Nadia', 'cashier', { roleName: 'Adjointe', approves: ['return.refund', 'loyalty.redeem'] }),
];

/**
 * The caller's `answers` are spread after the device route, so they can replace the staff list as
 * well as add routes. `signedIn` matters because nobody is offered as approver of their own
 * request.
 */
async function openApproval(subject: ApprovalSubject, answers: Answers = {}, signedIn = 'Karim') {
  const asked = scriptedTill({ 'GET /api/device': { staff }, ...answers });
  const approved = vi.fn();
  const closed = vi.fn();
  const me = { staff: { staffId: signedIn } } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <ApprovalDialog {...subject} onApproved={approved} onClose={closed} />
    </SessionContext>,
  );
  return { asked, approved, closed };
}

/**
 * `name` is the whole text of the button, name and role label run together, as in
 * 'SalmaPropriétaire'. The code is typed with a blank, which must be gone from the request: '123
 * 456' is sent as '123456'.
 */
async function confirmAs(name: string, pin: string) {
  await screen.press(name);
  await screen.write('Code PIN du gérant', pin);
  await screen.write("Code de l'application d'authentification", '123 456');
  await screen.press('Valider');
}

const request = { returnId: 'r1' } as Extract<ApprovalSubject, { kind: 'return' }>['request'];
const points = { checkoutId: 'c', customerId: 'k', amount: '500.00' };

describe('a manager approves on the cashier’s till', () => {
  it.each<[string, ApprovalSubject, string, string[]]>([
    ['a return', { kind: 'return', request }, 'Karim', ['Salma', 'Youssef', 'Nadia']],
    ['nobody their own return', { kind: 'return', request }, 'Salma', ['Youssef', 'Nadia']],
    ['many points', { kind: 'loyalty_redeem', subject: points }, 'Karim', ['Salma', 'Youssef']],
  ])('%s', async (_case, subject, signedIn, names) => {
    await openApproval(subject, {}, signedIn);
    const offered = [...document.querySelectorAll('fieldset button span > span:first-child')];
    expect(offered.map((one) => one.textContent)).toEqual(names);
  });

  it('sends exactly the request that is posted afterwards, and asks for the PIN again after a wrong one', async () => {
    // The first post takes the refusal off the array. The second finds it empty, gets `undefined`
    // from `shift` and falls through to the approval.
    const answers = [new Refusal(401, 'wrong_pin', { attemptsRemaining: 4 })];
    const { asked, approved } = await openApproval(
      { kind: 'return', request },
      { 'POST /api/approvals': () => answers.shift() ?? { approvalId: 'a1', approverName: 'Salma' } },
    );
    await confirmAs('SalmaPropriétaire', '1111');
    expect(screen.text()).toContain('Code PIN incorrect — encore 4 essai(s) avant verrouillage.');
    expect(screen.button('Valider').disabled).toBe(true);
    await confirmAs('SalmaPropriétaire', '2222');
    expect(asked.at(-1)?.body).toEqual({
      kind: 'return',
      request,
      approverStaffId: 'Salma',
      pin: '2222',
      totpCode: '123456',
    });
    expect(approved).toHaveBeenCalledWith('a1', 'Salma');
  });

  it('takes a tip that is cancelled already as cancelled', async () => {
    const { approved } = await openApproval(
      { kind: 'tip_reversal', saleId: 's1' },
      {
        'POST /api/sales/s1/tip-reversal': new Refusal(409, 'tip_reversal_refused', {
          reason: 'already_reversed',
        }),
      },
    );
    await confirmAs('SalmaPropriétaire', '1111');
    // The 409 ends in `onApproved` all the same, with no approval id to hand over.
    expect(approved).toHaveBeenCalledWith('', 'Salma');
  });

  it('stays open while the engine is being asked', async () => {
    // `resolve` lands in `answer`, which leaves the post pending until the test calls it. Escape
    // is pressed in that gap.
    let answer = (_approval: object) => {};
    const { approved, closed } = await openApproval(
      { kind: 'return', request },
      { 'POST /api/approvals': () => new Promise((resolve) => (answer = resolve)) },
    );
    await confirmAs('SalmaPropriétaire', '1111');
    await screen.key('Escape');
    expect(closed).not.toHaveBeenCalled();
    // With `approverName` null the callback still gets 'Salma', the person chosen in the dialog.
    // `act` lets React finish its updates before the assertion.
    await act(async () => answer({ approvalId: 'a1', approverName: null }));
    expect(approved).toHaveBeenCalledWith('a1', 'Salma');
  });
});

// '123' and '456' differ as well, yet the length is reported: the format is tested before the two
// are compared.
it.each([
  ['123', '456', 'Le code PIN doit comporter 4 à 8 chiffres.'],
  ['1234', '1243', 'Les deux codes PIN ne correspondent pas.'],
  ['1234', '1234', null],
])('a new PIN %s confirmed by %s: %s', (pin, confirmation, fault) => {
  expect(checkNewPin(pin, confirmation)).toBe(fault);
});

it('asks a manager to confirm only before they touch an account with rights', async () => {
  const asked = scriptedTill({
    'POST /api/staff/Karim/pin': { ok: true },
    'POST /api/staff/Youssef/pin': new Refusal(401, 'invalid_mfa_code', { attemptsRemaining: 2 }),
  });
  // A different `key` makes React build a new dialog, so nothing typed for Karim can carry over to
  // Youssef.
  const reset = (staffId: string, role: 'admin' | 'cashier') =>
    screen.draw(
      <ResetStaffPinDialog
        key={staffId}
        staff={{ staffId, displayName: staffId, role }}
        onClose={() => {}}
        onDone={() => {}}
      />,
    );
  // '12a34' loses its letter in `pinDigits` and so matches the confirmation '1234'.
  const typeNewPin = async () => {
    await screen.write('Nouveau code PIN', '12a34');
    await screen.write('Confirmer le PIN', '1234');
  };

  await reset('Karim', 'cashier');
  await typeNewPin();
  await screen.press('Enregistrer le nouveau PIN');
  // `pop` also takes the request off the list, so the later comparison with an empty list proves
  // that nothing was sent without the code.
  expect(asked.pop()?.body).toEqual({ newPin: '1234' });

  await reset('Youssef', 'admin');
  await typeNewPin();
  await screen.write('Votre code PIN', '9999');
  await screen.press('Enregistrer le nouveau PIN');
  expect(asked).toEqual([]);
  expect(screen.text()).toContain("Confirmez avec votre code PIN et votre code d'authentification.");

  await screen.write("Votre code d'authentification", '123456');
  await screen.press('Enregistrer le nouveau PIN');
  expect(asked.pop()?.body).toEqual({ newPin: '1234', actorPin: '9999', actorTotpCode: '123456' });
  const fields = [...document.querySelectorAll<HTMLInputElement>('[role=dialog] input')];
  // In order: new PIN, confirmation, own PIN, code. The refusal empties just the code.
  expect(fields.map((one) => one.value)).toEqual(['1234', '1234', '9999', '']);
});
