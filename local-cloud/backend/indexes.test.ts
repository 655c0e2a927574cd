import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Filter, Query } from './documents.ts';
import INDEXES from './indexes.json' with { type: 'json' };
import { missingIndex } from './indexes.ts';

const value = { stringValue: 'x' };
const compare = (field: string, op = 'EQUAL'): Filter => ({ fieldFilter: { op, field: { fieldPath: field }, value } });

const QUERIES: [needed: string | undefined, from: string, filters: Filter[], order?: string][] = [
  [undefined, 'Anything', []],
  [undefined, 'Anything', [], 'time'],
  [undefined, 'Anything', [compare('time', 'LESS_THAN')], 'time'],
  [undefined, 'Anything', [compare('one'), compare('other', 'ARRAY_CONTAINS')]],
  [undefined, 'Invitations', [compare('expired', 'GREATER_THAN_OR_EQUAL'), compare('pin')]],
  [undefined, 'Messages', [compare('state'), compare('customers', 'ARRAY_CONTAINS')], '-date.added'],
  ['Messages: state ASCENDING, date.added DESCENDING', 'Messages', [compare('state')], '-date.added'],
  ['Invitations: email ASCENDING, expired ASCENDING', 'Invitations', [compare('expired', 'GREATER_THAN_OR_EQUAL'), compare('email')]],
  ['ChatMessages: roomId ASCENDING, timeStamp ASCENDING', 'ChatMessages', [compare('roomId')], 'timeStamp'],
];

test('a query needs an index of its own when it compares one field and sorts by another', () => {
  for (const [needed, collectionId, filters, order] of QUERIES) {
    const orderBy: Query['orderBy'] = order
      ? [{ field: { fieldPath: order.replace('-', '') }, direction: order.startsWith('-') ? 'DESCENDING' : 'ASCENDING' }]
      : [];
    assert.equal(missingIndex(INDEXES.indexes, { from: [{ collectionId }], where: { compositeFilter: { op: 'AND', filters } }, orderBy }), needed);
  }
});
