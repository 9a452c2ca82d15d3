import { act, type ReactNode, useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Button } from '../buttons/button.tsx';
import { Field, Input, Select } from '../forms/fields.tsx';
import { TableRow } from '../lists/table.tsx';
import { InputProblem } from '../sending/input-problem.ts';
import { useSubmit } from '../sending/use-submit.ts';
import { Drawer, Modal } from './dialogs.tsx';

let root: Root;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // Without a screen nothing is drawn; here everything counts as drawn.
  vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList);
  document.body.innerHTML = '<div id="root"></div>';
  root = createRoot(document.getElementById('root')!);
});

afterEach(async () => {
  await act(async () => root.unmount());
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const draw = (page: ReactNode) => act(async () => root.render(page));
const button = (name: string) => {
  const found = [...document.querySelectorAll('button')].find(
    (one) => one.textContent === name || one.getAttribute('aria-label') === name,
  );
  if (!found) throw new Error(`no button "${name}"`);
  return found;
};
const press = (name: string) =>
  act(async () => {
    button(name).focus();
    button(name).click();
  });
const key = (name: string, options: KeyboardEventInit = {}) =>
  act(async () => {
    const event = new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...options });
    (document.activeElement ?? document.body).dispatchEvent(event);
  });

function Sale() {
  const [drawer, setDrawer] = useState(false);
  const [modal, setModal] = useState(false);
  return (
    <>
      <Button onClick={() => setDrawer(true)}>Détail</Button>
      {drawer && (
        <Drawer title="T-000123" onClose={() => setDrawer(false)}>
          <Button onClick={() => setModal(true)}>Rembourser</Button>
          {modal && (
            <Modal title="Motif" onClose={() => setModal(false)}>
              <input disabled />
              <select aria-label="Raison" />
              <Button>Valider</Button>
            </Modal>
          )}
        </Drawer>
      )}
    </>
  );
}

function Movement({ send }: { send: () => Promise<unknown> }) {
  const { busy, refusal, submit } = useSubmit(send);
  return (
    <form onSubmit={submit}>
      <Button type="submit" loading={busy}>
        Valider
      </Button>
      <output>{refusal}</output>
    </form>
  );
}

it('closes one dialog for each Escape and gives the focus back each time', async () => {
  const below = vi.fn();
  document.addEventListener('keydown', below);
  await draw(<Sale />);
  await press('Détail');
  expect(document.getElementById('root')?.inert).toBe(true);
  await press('Rembourser');
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Raison');

  await key('Escape');
  expect(document.querySelectorAll('[role=dialog]')).toHaveLength(1);
  expect(document.activeElement).toBe(button('Rembourser'));
  await key('Escape');
  expect(document.activeElement).toBe(button('Détail'));
  expect(document.getElementById('root')?.inert).toBe(false);
  expect(below).not.toHaveBeenCalled();
  document.removeEventListener('keydown', below);
});

function Table() {
  const [step, setStep] = useState<'checks' | 'covers' | null>(null);
  return (
    <>
      <Button onClick={() => setStep('checks')}>Table 3</Button>
      {step === 'checks' && (
        <Modal key="checks" title="Additions">
          <Button onClick={() => setStep('covers')}>Nouvelle addition</Button>
        </Modal>
      )}
      {step === 'covers' && (
        <Modal key="covers" title="Couverts" onClose={() => setStep(null)}>
          <input />
        </Modal>
      )}
    </>
  );
}

it('gives the focus back to the page after one dialog took the place of another', async () => {
  await draw(<Table />);
  await press('Table 3');
  await press('Nouvelle addition');
  expect(document.activeElement?.tagName).toBe('INPUT');
  await key('Escape');
  expect(document.activeElement).toBe(button('Table 3'));
});

it('is not answered by the Enter that opened it and is still held', async () => {
  await draw(<Modal title="Avoir">…</Modal>);
  const held = new KeyboardEvent('keydown', { key: 'Enter', repeat: true, cancelable: true, bubbles: true });
  expect(document.activeElement?.dispatchEvent(held)).toBe(false);
});

it('keeps Tab inside the dialog on top', async () => {
  await draw(<Sale />);
  await press('Détail');
  await press('Rembourser');
  const [, modal] = document.querySelectorAll<HTMLElement>('[role=dialog]');
  button('Valider').focus();
  await key('Tab');
  expect(document.activeElement).toBe(modal?.querySelector('button[aria-label=Fermer]'));
  await key('Tab', { shiftKey: true });
  expect(document.activeElement).toBe(button('Valider'));
});

it('leads Tab to what can be unfolded, not to the fields folded away in it', async () => {
  await draw(
    <Modal title="TVA" onClose={() => {}}>
      <details>
        <summary>Par mode de commande</summary>
        <input />
      </details>
    </Modal>,
  );
  button('Fermer').focus();
  await key('Tab', { shiftKey: true });
  expect(document.activeElement?.tagName).toBe('SUMMARY');
});

function Deliveries({ onClose }: { onClose: () => void }) {
  const { submit } = useSubmit(async () => {});
  const [asking, ask] = useState(false);
  const [found, find] = useState(false);
  return (
    <Drawer title="Lait" onClose={onClose}>
      <input type="search" />
      <Button onClick={() => find(true)}>Lait entier</Button>
      <ul data-unsaved={found || undefined} />
      <div data-filters>
        <input type="date" />
      </div>
      <form onSubmit={submit}>
        <input name="quantity" />
        <Button type="submit">Réceptionner</Button>
      </form>
      <form>
        <select name="reason" />
        <Button>7</Button>
      </form>
      <Button onClick={() => ask(true)}>Fournisseur</Button>
      {asking && (
        <Modal title="Fournisseur" onClose={() => ask(false)}>
          <input name="supplier" />
        </Modal>
      )}
    </Drawer>
  );
}

const fill = (field: string) =>
  act(async () => void document.querySelector(field)?.dispatchEvent(new Event('input', { bubbles: true })));

it.each<[string, 'closes' | 'keeps', () => Promise<void>]>([
  ['a search', 'closes', () => fill('[type=search]')],
  ['a filter', 'closes', () => fill('[type=date]')],
  ['an article that was found', 'keeps', () => press('Lait entier')],
  ['a number', 'keeps', () => fill('[name=quantity]')],
  ['a choice', 'keeps', () => fill('[name=reason]')],
  ['a key of a keypad', 'keeps', () => press('7')],
  [
    'a number that was saved',
    'closes',
    async () => {
      await fill('[name=quantity]');
      await press('Réceptionner');
    },
  ],
  [
    'one form that was saved and one that was not',
    'keeps',
    async () => {
      await fill('[name=quantity]');
      await fill('[name=reason]');
      await press('Réceptionner');
    },
  ],
  [
    'answers to another dialog, which was given up',
    'closes',
    async () => {
      await press('Fournisseur');
      await fill('[name=supplier]');
      await key('Escape');
    },
  ],
])('after %s, a touch beside the dialog %s it', async (_answered, outcome, answer) => {
  const onClose = vi.fn();
  await draw(<Deliveries onClose={onClose} />);
  await answer();
  await act(async () => {
    const layer = document.querySelector('[role=dialog]');
    layer?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    layer?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  expect(onClose).toHaveBeenCalledTimes(outcome === 'closes' ? 1 : 0);
});

it('stays open while it may not be closed', async () => {
  await draw(<Modal title="Clôture en cours">…</Modal>);
  await key('Escape');
  expect(document.querySelector('[role=dialog]')).not.toBeNull();
  expect(document.querySelector('button')).toBeNull();
});

it('sends a dialog’s form alone, though it was opened from inside another form', async () => {
  const outer = vi.fn((event: { preventDefault: () => void }) => event.preventDefault());
  const inner = vi.fn((event: { preventDefault: () => void }) => event.preventDefault());
  await draw(
    <form onSubmit={outer}>
      <Modal title="Nouveau client">
        <form onSubmit={inner}>
          <Button type="submit">Créer</Button>
        </form>
      </Modal>
    </form>,
  );
  await press('Créer');
  expect(inner).toHaveBeenCalledOnce();
  expect(outer).not.toHaveBeenCalled();
});

it('books once, however often Enter is pressed, and says why it was refused', async () => {
  const attempts: ((error: Error) => void)[] = [];
  await draw(<Movement send={() => new Promise((_done, refuse) => attempts.push(refuse))} />);
  const send = () => act(async () => void document.querySelector('form')?.requestSubmit());
  await send();
  await send();
  expect(attempts).toHaveLength(1);
  expect(button('Valider').disabled).toBe(true);
  await act(async () => attempts[0]?.(new Error('bug')));
  expect(document.querySelector('output')?.textContent).toBe('Erreur inattendue.');
  expect(button('Valider').disabled).toBe(false);
});

it.each<[string, 'BUTTON' | 'BODY', () => Promise<unknown>]>([
  ['the till has refused', 'BUTTON', () => Promise.reject(new Error('refused'))],
  ['an earlier attempt was booked', 'BUTTON', () => Promise.reject(new InputProblem('Déjà enregistré'))],
  // An impatient second Enter would book once more.
  ['that was said in another way', 'BODY', async () => false],
  ['all is done', 'BODY', async () => true],
])('when %s, the focus is on the %s', async (_outcome, place, answer) => {
  const send = () => {
    // The browser takes the focus away from what is disabled.
    button('Valider').blur();
    return answer();
  };
  await draw(<Movement send={send} />);
  await press('Valider');
  expect(document.activeElement?.tagName).toBe(place);
});

it('announces a field’s hint after the field’s own description', async () => {
  await draw(
    <Field label="Montant" hint="Sans les centimes">
      <Input aria-describedby="own" />
    </Field>,
  );
  const [own, hint] = document.querySelector('input')?.getAttribute('aria-describedby')?.split(' ') ?? [];
  expect(own).toBe('own');
  expect(document.getElementById(hint ?? '')?.textContent).toBe('Sans les centimes');
});

it('shows no choice where the value has no option, so that the first one can be chosen', async () => {
  await draw(
    <Select value="gone" onChange={() => {}}>
      <option value="a">A</option>
    </Select>,
  );
  expect(document.querySelector('select')?.selectedIndex).toBe(-1);
});

it('opens a row by its own keys, not by a blank typed inside it', async () => {
  const open = vi.fn();
  await draw(
    <table>
      <tbody>
        <TableRow onClick={open}>
          <td>
            <input />
          </td>
        </TableRow>
      </tbody>
    </table>,
  );
  document.querySelector('input')?.focus();
  await key(' ');
  expect(open).not.toHaveBeenCalled();
  document.querySelector('tr')?.focus();
  await key('Enter');
  expect(open).toHaveBeenCalledOnce();
});
