import { translate } from '../language/translate.ts';
import { EmptyState } from '../ui/notices.tsx';

export default function MissingPage() {
  return <EmptyState title={translate("Cette page n'est pas encore disponible sur cette caisse.")} />;
}
