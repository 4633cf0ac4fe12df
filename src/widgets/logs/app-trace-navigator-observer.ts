/*
 * Notes in the shared AppTrace which layer is in front after each push and pop.
 */
import { AppTrace } from '../../services/logs/app-trace';
import { shared } from '../../utils/registry';
import type { Layer, RouteObserver } from '../shell/layers/navigator';

/** Leaves a breadcrumb of every page and dialog that opens or closes. */
export class AppTraceNavigatorObserver implements RouteObserver {
  didPush(layer: Layer): void {
    this.arrive('nav.push', layer);
  }

  /**
   * What counts is the layer that comes to the front, not the one that closed.
   */
  didPop(_closed: Layer, front: Layer | undefined): void {
    this.arrive('nav.pop', front);
  }

  private arrive(event: string, layer: Layer | undefined): void {
    const trace = shared(AppTrace);
    // Set before the mark, which reads it back. With no layer left, or one without a name, the
    // crumb is 'nav.pop -> unknown'.
    trace.route = layer?.name || 'unknown';
    trace.mark(`${event} -> ${trace.route}`);
  }
}
