/*
 * Drives the sign-in and second-factor screens through their French texts, against a till whose
 * answers are scripted in advance. The login cases pick a staff member, type a PIN key by key and
 * then compare the request bodies that the script recorded, so they pin down what is sent as well
 * as what is shown. Where answers are queued, each request takes the next one, which makes the
 * order of the steps part of the case. The last cases draw the enrolment of a second factor and
 * check that its secret cannot be lost by accident.
 */
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { LanguageProvider } from '../language/language-provider.tsx';
import { Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import type { Reply } from '../testing/scripted-answers.ts';
import { LoginScreen } from './login-screen.tsx';
import { MfaEnrollment } from './second-factor-setup.tsx';

/**
 * Vitest lifts vi.mock above the imports, and vi.hoisted lifts this object along with it. The flag
 * is read at each call, so a case may set it just before it draws.
 */
const picture = vi.hoisted(() => ({ fails: false }));
vi.mock('qrcode', () => ({
  toDataURL: async () => {
    if (picture.fails) throw new Error('no canvas');
    return 'data:image/png;base64,AAAA';
  },
}));

const screen = testScreen();
const device = {
  store: { name: 'Épicerie Atlas' },
  languages: ['fr', 'ar'],
  defaultLanguage: 'fr',
  staff: [{ staffId: 'salma', displayName: 'Salma El Idrissi', role: 'owner', mfaEnrolled: true }],
} as const;
/**
 * The text of the staff button run together without spaces: two initials, the display name and the
 * French label of the owner's role.
 */
const SALMA = 'SESalma El IdrissiPropriétaire';

async function typePin(pin: string): Promise<void> {
  for (const digit of pin) await screen.key(digit);
}

it('keeps the PIN for the code that follows it, and forgets a wrong one', async () => {
  // One refusal for each of the first three logins. When the queue is empty the script falls back
  // to a signed-in answer, so the fourth login succeeds.
  const refusals = [
    new Refusal(401, 'wrong_pin', { attemptsRemaining: 4 }),
    new Refusal(401, 'mfa_required'),
    new Refusal(401, 'invalid_mfa_code', { attemptsRemaining: 3 }),
  ];
  const asked = scriptedTill({
    'GET /api/device': device,
    'POST /api/login': () => refusals.shift() ?? { staff: { staffId: 'salma' } },
  });
  const signedIn = vi.fn();
  await screen.draw(<LoginScreen onLogin={signedIn} />);
  await screen.press(SALMA);

  // Enter after three digits sends nothing: the first login body expected below already holds
  // eight. Typing then goes on from "123", and of the ten digits typed the last two, 9 and 0, are
  // dropped.
  await typePin('123');
  await screen.key('Enter');
  await typePin('4567890');
  expect(document.querySelector('[role=img][aria-label="8 chiffre(s) saisi(s)"]')?.children).toHaveLength(8);
  await screen.press('Entrer');
  expect(screen.text()).toContain('Code PIN incorrect — encore 4 essai(s) avant verrouillage.');

  // The refused PIN has to be gone by now, or these digits would be added to the old ones instead
  // of being sent as "2468".
  await typePin('2468');
  expect(await screen.key('Enter')).toBe(false);
  await screen.write("Code de l'application d'authentification", '111 111');
  await screen.press('Vérifier');
  expect(screen.text()).toContain(
    "Code d'authentification incorrect — encore 3 essai(s) avant verrouillage.",
  );
  // Ten letters are sent as a backup code, in capitals with a hyphen after the fifth, while the
  // space in "111 111" is simply removed. The PIN is not typed again after the wrong code.
  await screen.write("Code de l'application d'authentification", 'abcdefghjk');
  await screen.press('Vérifier');

  // The first recorded request is the one for the device, so the logins start at index 1.
  expect(asked.slice(1).map(({ body }) => body)).toEqual([
    { staffId: 'salma', pin: '12345678' },
    { staffId: 'salma', pin: '2468' },
    { staffId: 'salma', pin: '2468', totpCode: '111111' },
    { staffId: 'salma', pin: '2468', totpCode: 'ABCDE-FGHJK' },
  ]);
  expect(signedIn).toHaveBeenCalledWith({ staff: { staffId: 'salma' } });
});

it('asks for the PIN again once the till has forgotten it', async () => {
  // The lock arrives in answer to the code, not to the PIN. The screen must then return to the PIN
  // pad with nothing typed, which the disabled button shows.
  const refusals = [new Refusal(401, 'mfa_required'), new Refusal(423, 'account_locked')];
  scriptedTill({ 'GET /api/device': device, 'POST /api/login': () => refusals.shift() });
  await screen.draw(<LoginScreen onLogin={() => {}} />);
  await screen.press(SALMA);
  await typePin('2468');
  await screen.key('Enter');
  await screen.write("Code de l'application d'authentification", '111111');
  await screen.press('Vérifier');
  expect(screen.text()).toContain("Compte verrouillé après trop d'essais.");
  expect(screen.button('Entrer').disabled).toBe(true);
});

it('sends with the code the PIN that the till has checked, whatever was typed while it did', async () => {
  // The promise below puts its resolve function here as soon as it is built, so the first login
  // stays open until the case answers it. The empty function only gives the variable a value
  // before that.
  let answer: (refusal: Refusal) => void = () => {};
  const answers: (Reply<'POST /api/login'> | Promise<Refusal>)[] = [
    new Promise<Refusal>((resolve) => {
      answer = resolve;
    }),
    { staff: { staffId: 'salma' } },
  ];
  const asked = scriptedTill({ 'GET /api/device': device, 'POST /api/login': () => answers.shift() });
  await screen.draw(<LoginScreen onLogin={() => {}} />);
  await screen.press(SALMA);

  await typePin('2468');
  await screen.key('Enter');
  // Typed while the login is still under way. Had the screen read the PIN again when sending the
  // code, it would send "246899".
  await typePin('99');
  // Answering inside act lets React finish the change to the code step before the case looks for
  // its field.
  await act(async () => answer(new Refusal(401, 'mfa_required')));
  await screen.write("Code de l'application d'authentification", '111111');
  await screen.press('Vérifier');

  expect(asked.at(-1)?.body).toEqual({ staffId: 'salma', pin: '2468', totpCode: '111111' });
});

it('takes the digits of a French keyboard without Shift, and goes back with Escape', async () => {
  const asked = scriptedTill({ 'GET /api/device': device, 'POST /api/login': {} });
  await screen.draw(<LoginScreen onLogin={() => {}} />);
  await screen.press(SALMA);
  // These digits must vanish with Escape; otherwise the PIN sent at the end would be "991207".
  await typePin('99');
  await screen.key('Escape');
  await screen.press(SALMA);
  // On a French keyboard the top row gives signs and accented letters without Shift, so the digit
  // has to come from the key's code: Digit1, Digit2 and Digit0 give 1, 2 and 0. The 7 of the
  // number pad arrives as a digit.
  for (const [key, code] of [
    ['&', 'Digit1'],
    ['é', 'Digit2'],
    ['à', 'Digit0'],
    ['7', 'Numpad7'],
  ] as const) {
    await screen.key(key, code);
  }
  await screen.key('Enter');
  expect(asked.at(-1)?.body).toEqual({ staffId: 'salma', pin: '1207' });
});

const owner = { staff: { displayName: 'Salma' } } as SessionSummary;
const enrolment = { secret: 'JBSWY3DP', otpauthUrl: 'otpauth://totp/x', backupCodes: ['AAAAA-BBBBB'] };

it.each([
  ['with its picture', false],
  ['without, when none can be made', true],
])('shows a new second factor %s until the codes are saved', async (_case, fails) => {
  // Set in both cases, because the object is shared and would otherwise keep the value of the case
  // before.
  picture.fails = fails;
  // The first attempt is refused as busy and the second brings the secret, hence the two presses
  // of the same button.
  const answers = [new Refusal(503, 'busy'), enrolment];
  scriptedTill({ 'POST /api/mfa/enroll': () => answers.shift() });
  const done = vi.fn();
  await screen.draw(
    <LanguageProvider>
      <MfaEnrollment me={owner} onDone={done} onCancel={() => {}} />
    </LanguageProvider>,
  );
  expect(screen.text()).toContain('العربية');

  // From here on a change of language could lose a secret that the engine has already stored.
  await screen.press('Commencer');
  expect(screen.text()).not.toContain('العربية');
  await screen.press('Commencer');
  expect(screen.text()).not.toContain('العربية');
  expect(screen.text()).toContain('JBSWY3DP');
  expect(screen.text()).toContain('AAAAA-BBBBB');
  // Without a picture the secret stands there as text, so enrolment can still be completed.
  expect(document.querySelectorAll('img')).toHaveLength(fails ? 0 : 1);

  // Nor may a reload lose it without a question.
  const leave = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(leave()).toBe(false);
  expect(screen.button('Continuer vers la caisse').disabled).toBe(true);
  await screen.tick("J'ai enregistré l'application et noté mes codes de secours.");
  expect(leave()).toBe(true);
  await screen.press('Continuer vers la caisse');
  expect(done).toHaveBeenCalledOnce();
});
