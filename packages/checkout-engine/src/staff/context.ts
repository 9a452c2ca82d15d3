import type { EngineContext } from '../context-types.ts';

/** The staff rules queue no events: a change of an account waits as a proposal until the cloud has confirmed it. */
export type StaffContext = Pick<EngineContext, 'db' | 'auth' | 'requirePermission' | 'audit'>;
