import { act } from 'react';
import { expect, it } from 'vitest';
import { scriptedTill, testScreen } from '../testing/screen.ts';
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
