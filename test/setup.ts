import { configure } from 'mobx';
import { afterAll } from 'vitest';

configure({ enforceActions: 'never' });

// What follows a sale can still write to the log: a worker that is closed meanwhile calls that a failure.
afterAll(() => new Promise((resolve) => setTimeout(resolve, 100)));
