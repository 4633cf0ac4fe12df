/*
 * Lets whoever started this worker call one packer by message, its methods bound to itself.
 */
import { createBirpc } from 'birpc';
import { ExchangePacker } from './exchange-packer';

createBirpc(new ExchangePacker(), {
  bind: 'functions',
  post: (message) => postMessage(message),
  on: (receive) => addEventListener('message', ({ data }) => receive(data)),
});
