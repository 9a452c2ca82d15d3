import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { RetentionCard } from './retention-card.tsx';

const screen = testScreen();

it('says whom a finding is about, so that the owner can keep their name', async () => {
  const flaggedAt = '2026-01-15T11:00:00.000Z';
  scriptedTill({
    'GET /api/privacy/policy': { evidenceRetentionYears: 10, inactiveCustomerYears: 5 },
    'GET /api/privacy/retention-flags': {
      flags: [
        { flagId: 'f1', kind: 'inactive_customer', subjectId: 'c1', customerName: 'Khadija', flaggedAt },
        {
          flagId: 'f2',
          kind: 'evidence_past_retention',
          subjectId: '2014',
          customerName: null,
          flaggedAt,
        },
      ],
    },
  });
  const me = { staff: { staffId: 's1', role: 'owner' }, locale: {} } as SessionSummary;
  const nothing = async () => {};
  await screen.draw(
    <SessionContext value={{ me, refresh: nothing, logout: nothing }}>
      <ToastProvider>
        <RetentionCard />
      </ToastProvider>
    </SessionContext>,
  );
  expect(screen.text()).toMatch(/Client inactif, solde nul Khadija · .*conservation 2014 · /);
});
