import { Splash } from './splash.tsx';

/** The till. */
export function App() {
  return <Splash />;
}
