import { expect, it } from 'vitest';
import { LostAnswer, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import SetupWizardPage from './setup-wizard-page.tsx';

const screen = testScreen();

it('adds a member once whose answer got lost, and takes the next one afterwards', async () => {
  const staff: { staffId: string; displayName: string; role: 'cashier' }[] = [];
  scriptedTill({
    'GET /api/onboarding': { steps: [{ id: 'staff', status: null }] },
    'GET /api/staff': () => staff,
    'POST /api/staff': ({ displayName }) => {
      staff.push({ staffId: String(staff.length), displayName, role: 'cashier' });
      return staff.length <= 2 ? new LostAnswer({ displayName }) : {};
    },
  });
  await screen.draw(
    <ToastProvider>
      <SetupWizardPage />
    </ToastProvider>,
  );
  async function add(name: string, pin: string): Promise<void> {
    await screen.write('Nom', name);
    await screen.write('Code PIN', pin);
    await screen.press('Ajouter');
  }

  await add('Salma', '4711');
  await screen.press('Ajouter');
  await add('Omar', '1357');
  await add('Omar', '2468');
  expect(screen.text()).toContain('déjà enregistrée (Omar)');
  await add('Nadia', '9753');
  expect(staff.map(({ displayName }) => displayName)).toEqual(['Salma', 'Omar', 'Nadia']);
});
