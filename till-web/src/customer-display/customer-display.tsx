import { subscribeCustomerDisplay } from './link/display-channel.ts';
import { CustomerDisplayView } from './view/display-view.tsx';

/** The till's second window. It follows the selling screen of the same browser. */
export default function CustomerDisplay({ languages = [] }: { languages?: readonly string[] }) {
  return <CustomerDisplayView source={subscribeCustomerDisplay} languages={languages} />;
}
