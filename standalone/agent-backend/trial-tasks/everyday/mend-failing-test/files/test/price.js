/*
 * Tests priceOf with few pieces and with ten, where 2500 less 10 % is 2250.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { priceOf } from '../price.js';

test('a few pieces cost their price', () => assert.equal(priceOf(3, 250), 750));
test('ten pieces are cheaper', () => assert.equal(priceOf(10, 250), 2250));
