import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { asText, isRecord, type JsonRecord, membersOf, stringOrNull } from '@kavru/domain/json-values';

// The guide through a new till's set-up. Unlike the checklist of the first day it observes nothing: a person marks
// each step.

export const ONBOARDING_STEPS = [
  'identity',
  'taxes',
  'staff',
  'catalogue',
  'printer',
  'float',
  'backup',
] as const;
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number];
export type StepStatus = 'done' | 'skipped';

export interface OnboardingState {
  steps: Partial<Record<OnboardingStep, { status: StepStatus; at: string }>>;
  startedAt: string | null;
  completedAt: string | null;
  dismissedAt: string | null;
}

/** A damaged file reads as an empty one, but it exists: somebody has seen the guide. */
export function loadOnboarding(dbPath: string): { state: OnboardingState; exists: boolean } {
  const path = pathFor(dbPath);
  return { state: stateOf(readRecord(path)), exists: existsSync(path) };
}

function pathFor(dbPath: string): string {
  return join(dirname(dbPath), 'onboarding.json');
}

function readRecord(path: string): JsonRecord {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return membersOf(stored);
  } catch {
    return {};
  }
}

function stateOf(stored: JsonRecord): OnboardingState {
  const steps: OnboardingState['steps'] = {};
  for (const step of ONBOARDING_STEPS) {
    const mark = isRecord(stored.steps) ? stored.steps[step] : null;
    if (isRecord(mark) && (mark.status === 'done' || mark.status === 'skipped')) {
      steps[step] = { status: mark.status, at: asText(mark.at ?? '') };
    }
  }
  return {
    steps,
    startedAt: stringOrNull(stored.startedAt),
    completedAt: stringOrNull(stored.completedAt),
    dismissedAt: stringOrNull(stored.dismissedAt),
  };
}

export function markStep(
  dbPath: string,
  step: OnboardingStep,
  status: StepStatus,
  now: string,
): OnboardingState {
  const { state } = loadOnboarding(dbPath);
  state.startedAt ??= now;
  state.steps[step] = { status, at: now };
  if (ONBOARDING_STEPS.every((id) => state.steps[id])) state.completedAt ??= now;
  return save(dbPath, state);
}

export function dismissOnboarding(dbPath: string, now: string): OnboardingState {
  const { state } = loadOnboarding(dbPath);
  return save(dbPath, { ...state, startedAt: state.startedAt ?? now, dismissedAt: now });
}

export function resetOnboarding(dbPath: string, now: string): OnboardingState {
  return save(dbPath, { steps: {}, startedAt: now, completedAt: null, dismissedAt: null });
}

function save(dbPath: string, state: OnboardingState): OnboardingState {
  writePrivateFile(pathFor(dbPath), JSON.stringify(state, null, 2));
  return state;
}

/** The guide opens by itself only on a till that has neither seen it nor sold anything. */
export function shouldAutoStart(exists: boolean, saleCount: number): boolean {
  return !exists && saleCount === 0;
}
