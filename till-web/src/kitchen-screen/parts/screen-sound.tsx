import { IconVolume, IconVolumeOff } from '@tabler/icons-react';
import { useEffect, useState, useSyncExternalStore } from 'react';
import { localStore } from '../../base/storage.ts';
import { type Chime, createChimePlayer } from '../../sounds/chime-player.ts';
import { wakeScreen } from '../../sounds/keep-awake.tsx';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from './screen-button.tsx';

export type ScreenSound = ReturnType<typeof useScreenSound>;

/** A screen's chimes with their switch. While the browser keeps them silent, any touch of the page frees them. */
export function useScreenSound(setting: 'kavru.kds.chime' | 'kavru.kds.readySound') {
  const [player] = useState(createChimePlayer);
  const [on, setOn] = useState(() => localStore.read(setting) !== 'off');
  const running = useSyncExternalStore(player.onChange, player.running);

  useEffect(() => {
    if (running) return;
    const unlock = () => {
      void player.unlock();
      wakeScreen();
    };
    // A mouse counts as a gesture when it goes down, a finger only when it is lifted, a key by its click.
    const gestures = ['pointerdown', 'pointerup', 'click'] as const;
    for (const gesture of gestures) window.addEventListener(gesture, unlock);
    return () => {
      for (const gesture of gestures) window.removeEventListener(gesture, unlock);
    };
  }, [player, running]);

  return {
    on,
    /** Wanted, but not allowed yet. */
    locked: on && !running,
    toggle(): void {
      localStore.write(setting, on ? 'off' : 'on');
      setOn(!on);
    },
    play(chime: Chime): void {
      if (on) player.play(chime);
    },
  };
}

export function SoundToggle({ sound }: { sound: ScreenSound }) {
  const Icon = sound.on ? IconVolume : IconVolumeOff;
  return (
    <ScreenButton look="quiet" aria-pressed={sound.on} onClick={sound.toggle}>
      <Icon aria-hidden size={24} />
      <span className="max-sm:sr-only">{kdsTranslate(sound.on ? 'Son activé' : 'Son coupé')}</span>
    </ScreenButton>
  );
}

/** It needs no handler of its own: every touch unlocks the sound. */
export function LockedSoundBar() {
  return (
    <ScreenButton look="warn" className="w-full shrink-0 rounded-none">
      {kdsTranslate("Son coupé — touchez l'écran")}
    </ScreenButton>
  );
}
