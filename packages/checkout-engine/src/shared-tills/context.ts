import type { EngineContext } from '../context-types.ts';

/** What the staff rules of a tenant with several tills are handed. */
export type MultiTillContext = Pick<EngineContext, 'db' | 'auth' | 'requirePermission' | 'audit'>;
