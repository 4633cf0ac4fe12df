/*
 * Checks the geometry of the camera region: conversion between camera dots and the drawing area,
 * and what a finger grips and drags.
 */
import { expect, test } from 'vitest';
import { dragRegion, gripAt, toArea, toDots } from './region-drag';

const camera = { width: 640, height: 480 };
/**
 * Across, the factor is 600 / 640, so 64 becomes 60 and 320 becomes 300; down it is 338 / 480, so
 * 240 becomes 169.
 */
const stored = { x: 64, y: 48, width: 320, height: 240 };
const region = { x: 100, y: 100, width: 200, height: 100 };

test('a region is drawn where the camera has it, and told in its dots again', () => {
  expect(toArea(stored, camera)).toEqual({ x: 60, y: expect.closeTo(33.8), width: 300, height: expect.closeTo(169) });
  expect(toDots(toArea(stored, camera), camera)).toEqual(stored);
  expect(toDots(toArea({ x: 0, y: 0, width: 0, height: 0 }, camera), camera)).toEqual({ x: 0, y: 0, ...camera });
  // One that was drawn for a larger camera.
  expect(toArea({ x: 900, y: 10, width: 4, height: 900 }, camera)).toEqual({ x: 580, y: expect.closeTo(7.04), width: 20, height: expect.closeTo(330.96) });
});

test.each([
  ['a corner before its sides', { x: 130, y: 130 }, { x: -50, y: 10 }, { x: 50, y: 110, width: 250, height: 90 }],
  ['the right side to the left, until little is left', { x: 310, y: 150 }, { x: -500, y: 99 }, { x: 100, y: 100, width: 20, height: 100 }],
  ['the right side to the end', { x: 310, y: 150 }, { x: 900, y: 0 }, { x: 100, y: 100, width: 500, height: 100 }],
  ['the upper side downwards', { x: 200, y: 90 }, { x: 0, y: 300 }, { x: 100, y: 180, width: 200, height: 20 }],
  ['all of it, as far as there is room', { x: 200, y: 150 }, { x: -500, y: 500 }, { x: 0, y: 238, width: 200, height: 100 }],
])('a finger drags %s', (_, from, by, result) => {
  // The first finger is 30 from both sides, within the corner's reach of 40, so it moves the
  // corner and the opposite one stays.
  expect(dragRegion(region, gripAt(region, from)!, by)).toEqual(result);
});

test('a finger beside the region has nothing', () => {
  // It is 30 left of the region, just beyond the side's reach of 28.
  expect(gripAt(region, { x: 70, y: 150 })).toBeNull();
});
