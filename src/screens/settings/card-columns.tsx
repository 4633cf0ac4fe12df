import type { ComponentType } from 'react';
import styles from './settings-screen.module.css';

type Cards = readonly ComponentType[];

/** Cards in two columns. Each reads and writes its own settings, and ends what it has begun. */
export const CardColumns = ({ start, end }: { start: Cards; end: Cards }) => (
  <div className={styles.columns}>
    <Column cards={start} />
    <Column cards={end} />
  </div>
);

const Column = ({ cards }: { cards: Cards }) => (
  <div>
    {cards.map((Card) => (
      <Card key={Card.displayName ?? Card.name} />
    ))}
  </div>
);
