import { act } from 'react';
import { expect, it } from 'vitest';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { Refusal } from '../testing/scripted-answers.ts';
import { type ImportDraft, useImportDraft } from './use-import-draft.ts';

const screen = testScreen();

let draft: ImportDraft;

function Report() {
  draft = useImportDraft('2025-03-17');
  return draft.report?.batchId ?? 'none';
}

it('shows only the report of the newest dry run, and none of an earlier file or consent', async () => {
  const waiting: ((report: { batchId: string }) => void)[] = [];
  scriptedTill({ 'POST /api/migrations/preview': () => new Promise((answer) => waiting.push(answer)) });
  const chooseFile = () => act(() => draft.chooseFile(new File(['Nom\nAwa'], 'clients.csv')));
  const analyse = () => act(async () => void draft.analyse('customers'));
  const answerNewest = (batchId: string) => act(async () => waiting.pop()!({ batchId }));
  await screen.draw(<Report />);
  await chooseFile();

  await analyse();
  await analyse();
  await answerNewest('second');
  await answerNewest('first');
  expect(screen.text()).toBe('second');

  for (const change of [chooseFile, () => act(async () => draft.setTerms({ phonesConsented: true }))]) {
    await analyse();
    await change();
    await answerNewest('overtaken');
    expect(screen.text()).toBe('none');
  }
});

it('offers the columns of a file in which the till does not know the names', async () => {
  scriptedTill({
    'POST /api/migrations/preview': ({ mapping }) =>
      mapping?.displayName
        ? { batchId: 'mapped', headers: ['Intitulé', 'Montant'], mapping }
        : new Refusal(422, 'migration_mapping_incomplete', { missing: ['displayName'] }),
  });
  await screen.draw(<Report />);
  await act(() => draft.chooseFile(new File(['Intitulé;Montant\nAwa;5'], 'clients.csv')));
  expect(draft.titles).toBeUndefined();
  await act(() => draft.analyse('customers'));
  expect([draft.titles, draft.refusal]).toEqual([['Intitulé', 'Montant'], expect.stringContaining('Nom')]);
  await act(() => draft.analyse('customers', { displayName: 'Intitulé' }));
  expect([screen.text(), draft.refusal]).toEqual(['mapped', null]);
});
