import { useQueryClient } from '@tanstack/react-query';
import { Component, useEffect, type ReactNode } from 'react';
import { Button } from '@/components/ui/Button';
import { ErrorState } from '@/components/ui/StateMessage';

interface Props {
  path: string;
  children: ReactNode;
}

interface State {
  path: string;
  failed: boolean;
}

/** A screen that fails takes neither the bar nor the cart with it. Another screen starts afresh. */
export class ScreenBoundary extends Component<Props, State> {
  override state: State = { path: this.props.path, failed: false };

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true };
  }

  static getDerivedStateFromProps({ path }: Props, before: State): State | null {
    return path === before.path ? null : { path, failed: false };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return <FailedScreen />;
  }
}

function FailedScreen() {
  const cache = useQueryClient();
  useEffect(() => {
    // An answer that can't be shown is asked for anew, not shown again.
    cache.removeQueries({ predicate: (query) => query.getObserversCount() === 0 });
  }, [cache]);
  return (
    <div className="flex h-full">
      <ErrorState
        isScreen
        title="Layar ini tidak bisa dibuka"
        message="Data yang tersimpan tetap aman. Pilih layar lain, atau muat ulang aplikasi."
        action={<Button onClick={() => location.reload()}>Muat ulang</Button>}
      />
    </div>
  );
}
