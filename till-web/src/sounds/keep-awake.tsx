import film from './keep-awake.mp4';

const ID = 'keep-awake';

/**
 * A page over plain HTTP gets no wake lock, but a tablet stays on while it plays a film. The browser counts only one
 * that lies inside the window and is not hidden.
 */
export function KeepAwake() {
  return (
    <video
      id={ID}
      src={film}
      muted
      loop
      playsInline
      autoPlay
      aria-hidden
      tabIndex={-1}
      className="pointer-events-none fixed start-0 bottom-0 size-0.5 opacity-1"
    />
  );
}

/** For a browser that starts no film without a touch. */
export function wakeScreen(): void {
  document
    .querySelector<HTMLVideoElement>(`#${ID}`)
    ?.play()
    .catch(() => {});
}
