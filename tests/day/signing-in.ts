import type { Person } from './counter.ts';
import type { TillScreen } from './till-screen.ts';

/** How people come and go at a till: by their name and the keypad. */
export function signingInAt({ page, shows, press, touch, write, tick }: TillScreen) {
  return {
    /** Who has a second factor gives its code. */
    async signIn({ name, pin }: Person, code?: string): Promise<void> {
      await touch(name);
      for (const digit of pin) await press(digit);
      await press('Entrer');
      if (code === undefined) return;
      await write("Code de l'application d'authentification", code);
      await press('Vérifier');
    },

    /** What an owner or a manager is asked after the first sign-in. Gives what they write down. */
    async enrolSecondFactor(): Promise<{ key: string; backupCodes: string[] }> {
      await press('Commencer');
      await shows('Impossible de scanner ? Saisissez cette clé :');
      const key = await page.getByRole('code').innerText();
      const backupCodes = await page.getByRole('listitem').allInnerTexts();
      await tick("J'ai enregistré l'application et noté mes codes de secours.");
      await press('Continuer vers la caisse');
      return { key, backupCodes };
    },

    async signOut({ name }: Person): Promise<void> {
      await touch(name);
      await press("Changer d'utilisateur");
      await shows('Qui est à la caisse ?');
    },
  };
}
