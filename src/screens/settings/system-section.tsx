import type { ComponentType } from 'react';
import { CardColumns } from './card-columns';

const start: readonly ComponentType[] = [];
const end: readonly ComponentType[] = [];

/** How money is taken, and what the machine itself does. */
export const SystemSection = () => <CardColumns start={start} end={end} />;
