/*
 * Keeps the kitchen sound setting in local storage and plays tones through one player, created on
 * first need and shared by the module.
 */
import { localStore } from '../../base/storage.ts';
import { type ChimePlayer, createChimePlayer } from '../../sounds/chime-player.ts';

const KITCHEN_SOUND_KEY = 'kavru.till.kitchenSound';

export function kitchenSoundOn(): boolean {
  // Anything but 'off' counts as on, so a till without a stored setting has sound.
  return localStore.read(KITCHEN_SOUND_KEY) !== 'off';
}

export function setKitchenSound(on: boolean): void {
  localStore.write(KITCHEN_SOUND_KEY, on ? 'on' : 'off');
}

let player: ChimePlayer | undefined;

/**
 * The early return also keeps the unlock listeners from being added twice.
 */
function tonePlayer(): ChimePlayer {
  if (player) return player;
  player = createChimePlayer();
  document.addEventListener('pointerdown', player.unlock, { passive: true });
  document.addEventListener('keydown', player.unlock);
  return player;
}

/** A browser makes no sound before a touch: from now on any touch on the till allows it. */
export function prepareTones(): void {
  tonePlayer();
}

export function playTone(tone: 'ready' | 'handed'): void {
  if (!kitchenSoundOn()) return;
  const { running, play, unlock } = tonePlayer();
  if (running()) play(tone);
  else void unlock().then(() => play(tone));
}
