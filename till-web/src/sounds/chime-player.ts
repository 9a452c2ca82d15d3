/** Hertz, the seconds after the start of its tune, and the seconds that it lasts. */
type Tone = readonly [frequency: number, at: number, duration: number];

// biome-ignore format: one tune a line.
const CHIME_TONES = {
  new: [[880, 0, 0.18], [1320, 0.2, 0.28]],
  modified: [[660, 0, 0.14], [990, 0.16, 0.14], [660, 0.32, 0.22]],
  cancelled: [[523, 0, 0.22], [392, 0.26, 0.22], [262, 0.52, 0.4]],
  ready: [[784, 0, 0.16], [988, 0.18, 0.16], [1175, 0.36, 0.32]],
  handed: [[988, 0, 0.14], [784, 0.16, 0.26]],
} satisfies Record<string, Tone[]>;

const MARGIN_S = 0.02;
/** An exponential ramp cannot reach zero. */
const SILENT = 0.0001;
const LOUDEST = 0.5;

export type Chime = keyof typeof CHIME_TONES;
export type ChimePlayer = ReturnType<typeof createChimePlayer>;

/** Makes its tunes itself. A browser keeps it silent until `unlock` is called from a touch. */
export function createChimePlayer() {
  let context: AudioContext | null = null;
  const listeners = new Set<() => void>();
  const running = () => context?.state === 'running';
  const tell = () => {
    for (const listener of listeners) listener();
  };

  function open(): AudioContext | null {
    try {
      const opened = new AudioContext();
      opened.onstatechange = tell;
      return opened;
    } catch {
      return null;
    }
  }

  return {
    running,
    async unlock(): Promise<boolean> {
      context ??= open();
      if (context && !running()) await context.resume().catch(() => {});
      tell();
      return running();
    },
    play(chime: Chime): void {
      if (!context || !running()) return;
      const start = context.currentTime + MARGIN_S;
      for (const tone of CHIME_TONES[chime]) schedule(context, start, tone);
    },
    onChange(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

function schedule(context: AudioContext, start: number, [frequency, at, duration]: Tone): void {
  const from = start + at;
  const oscillator = context.createOscillator();
  const volume = context.createGain();
  oscillator.frequency.value = frequency;
  volume.gain.setValueAtTime(SILENT, from);
  volume.gain.exponentialRampToValueAtTime(LOUDEST, from + MARGIN_S);
  volume.gain.exponentialRampToValueAtTime(SILENT, from + duration);
  oscillator.connect(volume);
  volume.connect(context.destination);
  oscillator.start(from);
  oscillator.stop(from + duration + MARGIN_S);
}
