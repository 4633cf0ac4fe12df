/*
 * Checks that a choice turned into a result can be read back as the same choice, from ids and
 * names as well as from a note alone.
 */
import { expect, test } from 'vitest';
import type { FlavorGroup } from '../../../services/products/flavor-options';
import { earlierChoice, resultOf } from './flavor-choice';

/**
 * Both groups have the id 1 and options numbered 1 and 2, so an id alone cannot tell 大杯 from 少冰.
 */
const size: FlavorGroup = { kind: 'spec', id: 1, name: '杯型', options: [{ id: 1, name: '大杯', extra: 3 }, { id: 2, name: '小杯', extra: 0 }] };
const ice: FlavorGroup = { kind: 'practice', id: 1, name: '冰量', options: [{ id: 1, name: '少冰', extra: 0 }, { id: 2, name: '加冰', extra: 1 }] };

test('what was chosen comes back, and nothing of the other kind that has the same number', () => {
  const { spec, practice, itemIds, note, extraPrice } = resultOf([size, ice], new Map([[size, size.options[0]!]]));
  expect([note, extraPrice]).toEqual(['大杯+3元', 3]);
  const line = { flavorItemIds: itemIds, flavorSpec: spec, flavorPractice: practice, note };
  expect([...earlierChoice(line, [size, ice])]).toEqual([[size, size.options[0]]]);
  const byNote = { flavorItemIds: [], flavorSpec: null, flavorPractice: null, note: '大杯+3元+少冰' };
  expect(resultOf([size, ice], earlierChoice(byNote, [size, ice])).note).toBe('大杯+3元+少冰');
});
