/*
 * Draws a settings section in two columns, both of which have no cards.
 */
import type { ComponentType } from 'react';
import { CardColumns } from './card-columns';

const start: readonly ComponentType[] = [];
const end: readonly ComponentType[] = [];

/** The devices beside the till. */
export const OtherSection = () => <CardColumns start={start} end={end} />;
