import { Component, type ReactNode } from 'react';

interface CatchErrorProps {
  children: ReactNode;
  renderError: (error: Error, reset: () => void) => ReactNode;
}

/** Shows something else in place of a part of the screen that failed, until it is reset. */
export class CatchError extends Component<CatchErrorProps, { error: Error | null }> {
  override state = { error: null };

  static getDerivedStateFromError(error: unknown): { error: Error } {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  private readonly reset = (): void => this.setState({ error: null });

  override render(): ReactNode {
    const { error } = this.state;
    return error ? this.props.renderError(error, this.reset) : this.props.children;
  }
}
