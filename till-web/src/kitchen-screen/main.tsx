import '../ui/theme.css';
import { IconToolsKitchen2 } from '@tabler/icons-react';
import { createRoot } from 'react-dom/client';
import { showBrandOnDocument } from '../format/brand.ts';
import { translate } from '../language/translate.ts';
import { EmptyState } from '../ui/notices.tsx';

showBrandOnDocument();

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <main className="grid h-full place-items-center">
      <EmptyState
        icon={<IconToolsKitchen2 size={30} />}
        title={translate('Écran cuisine')}
        sub={translate("L'écran cuisine n'est pas encore disponible sur cette caisse.")}
      />
    </main>,
  );
}
