import { compareStructural, reaction } from 'mobx';
import { Money } from '../../utils/money';
import { shared } from '../../utils/registry';
import { setting } from '../shell/stored-settings';
import { LedDisplayService } from './led-display-service';
import { saleInSight, shownWeight } from './sale-in-sight';

interface Line {
  isOn: boolean;
  port: string;
  baudRate: number;
}

/** One figure has to do: what the sale costs and, once it is paid, the change; without any, what was paid. */
type Figure = [light: 'total' | 'payment' | 'change' | 'weight', amount: number] | null;

const chosenLine = (): Line => ({ isOn: setting('led_display_enabled'), port: setting('led_display_port'), baudRate: Number.parseInt(setting('led_display_baud_rate'), 10) || 2400 });

function currentFigure(): Figure {
  const { till, outcome } = saleInSight();
  // Who buys on credit has paid nothing.
  if (outcome?.paid) return outcome.change > 0 ? ['change', outcome.change] : ['payment', outcome.paid];
  if (!till.isEmpty) return ['total', Money.centsToYuan(till.totals.due)];
  // Traders' customers watch their goods being weighed.
  const { weight } = till.sale.till === 'wholesale' ? shownWeight() : { weight: 0 };
  return weight ? ['weight', weight] : null;
}

/** Keeps the pole at what its customer is to know, for as long as somebody works at the till. */
export class PoleDisplay {
  private stops: (() => void)[] = [];

  begin(): void {
    this.dispose();
    this.stops = [
      reaction(chosenLine, (line) => void this.connect(line), { equals: compareStructural, fireImmediately: true }),
      reaction(currentFigure, (figure) => void this.show(figure), { equals: compareStructural }),
    ];
  }

  async end(): Promise<void> {
    this.dispose();
    await shared(LedDisplayService).transactionComplete();
    await shared(LedDisplayService).close();
  }

  dispose(): void {
    for (const stop of this.stops) stop();
    this.stops = [];
  }

  private async connect({ isOn, port, baudRate }: Line): Promise<void> {
    const pole = shared(LedDisplayService);
    if (!isOn) await pole.close();
    else if (await pole.open(baudRate, port)) await this.show(currentFigure());
  }

  private show(figure: Figure): Promise<boolean> {
    const pole = shared(LedDisplayService);
    if (!figure) return pole.transactionComplete();
    const [light, amount] = figure;
    return { total: pole.showTotal, payment: pole.showPayment, change: pole.showChange, weight: pole.sendWeight }[light](amount);
  }
}
