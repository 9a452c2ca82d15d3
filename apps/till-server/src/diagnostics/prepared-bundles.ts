import { newId, sha256Hex } from '@kavru/domain/ids-and-hashes';

export interface PreparedBundle {
  id: string;
  /** Of `json`: the owner consents to exactly this text. */
  sha256: string;
  json: string;
}

const KEPT_MS = 30 * 60_000;
const MAX_KEPT = 50;

/** Bundles that somebody is reading before they are sent. They are never written to the disk. */
export class PreparedBundles {
  /** Oldest first. */
  private readonly kept = new Map<string, { bundle: PreparedBundle; createdAt: number }>();
  private readonly now: () => number;

  constructor(now: () => number) {
    this.now = now;
  }

  put(content: object): PreparedBundle {
    this.dropOld(MAX_KEPT - 1);
    const json = `${JSON.stringify(content, null, 2)}\n`;
    const bundle = { id: newId(), sha256: sha256Hex(json), json };
    this.kept.set(bundle.id, { bundle, createdAt: this.now() });
    return bundle;
  }

  get(id: string): PreparedBundle | undefined {
    this.dropOld(MAX_KEPT);
    return this.kept.get(id)?.bundle;
  }

  delete(id: string): void {
    this.kept.delete(id);
  }

  private dropOld(atMost: number): void {
    for (const [id, { createdAt }] of this.kept) {
      if (this.kept.size > atMost || this.now() - createdAt > KEPT_MS) this.kept.delete(id);
    }
  }
}
