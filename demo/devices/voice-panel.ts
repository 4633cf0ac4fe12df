/*
 * Lets typed or clicked words stand in for speech: the page posts them, and the route puts them
 * into the backend's words, where each post replaces the one before.
 */
import type { Routes } from '../call';
import type { CounterPanel } from './counter-page';

/** What shops ask most. */
export const usualWords = '今天卖了多少钱';

const sentences = [usualWords, '红富士苹果五块钱一斤', '苹果六块八一斤，白菜两块五一斤', '苹果300斤，白菜20公斤'];

/** The stand-in for a language model has no ears: whatever a recording holds, it hears this. */
export const voicePanel: CounterPanel = {
  title: '对收银机说的话',
  html: '<p><input id="said" style="width: 20em"></p><p id="sentences"></p>',
  script: `
    const field = document.getElementById('said');
    const say = (text) => {
      field.value = text;
      return fetch('/counter/voice?' + new URLSearchParams({ text }), { method: 'POST' });
    };
    field.value = ${JSON.stringify(usualWords)};
    field.onchange = () => say(field.value);
    for (const text of ${JSON.stringify(sentences)}) document.getElementById('sentences').append(Object.assign(document.createElement('button'), { textContent: text, onclick: () => say(text) }));`,
};

export const voiceRoutes: Routes = {
  'POST /counter/voice': {
    open: true,
    answer({ backend, query }) {
      // A post without text leaves an empty string here, not the word "undefined". The page gets
      // an empty object back, as it needs no answer.
      backend.words = String(query.text ?? '');
      return {};
    },
  },
};
