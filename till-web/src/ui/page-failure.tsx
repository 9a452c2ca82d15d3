import { Component, type ReactNode } from 'react';
import { translate } from '../language/translate.ts';
import { Button } from './buttons/button.tsx';
import { EmptyState } from './notices.tsx';

export function PageFailure({ onRetry }: { onRetry: () => void }) {
  return (
    <EmptyState
      title={translate("Cette page n'a pas pu être chargée.")}
      action={
        <Button size="touch" onClick={onRetry}>
          {translate('Réessayer')}
        </Button>
      }
    />
  );
}

/** What a page throws while it is drawn stays within it: the menu still leads to where it can be corrected. */
export class PageBoundary extends Component<{ children: ReactNode }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return <PageFailure onRetry={() => this.setState({ failed: false })} />;
  }
}
