import { Injectable, inject } from '@angular/core';
import { Subject, catchError, combineLatest, defer, finalize, map, merge, of, shareReplay, switchMap, takeUntil, timer, type Observable } from 'rxjs';
import type * as z from 'zod/mini';
import { Documents, type Answer } from '#platform/network/documents';
import type { MessageRecord as Schema } from './message-schema.ts';

type MessageRecord = z.output<typeof Schema>;
export type Severity = NonNullable<MessageRecord['severity']>;

export interface Message extends MessageRecord {
  id: string;
  /** The sender's name; empty when nobody knows it. */
  title: string;
}

/** Milliseconds that the messages wait for the names of their senders. */
const PATIENCE = 2000;

/** The messages of an alarm company to its customers. */
@Injectable({ providedIn: 'root' })
export class MessageService {
  private readonly documents = inject(Documents);
  readonly messagesCollectionName = 'Messages';

  /** The newest first, each with its sender. */
  getMessagesByEmail(email: string): Observable<Answer<Message>> {
    return defer(() => {
      const over = new Subject<void>();
      const names = new Map<string, Observable<string>>();
      const nameOf = ({ parent }: MessageRecord): Observable<string> => {
        const collection = collectionOf(parent?.type);
        if (!collection || !parent?.id) return of('');
        const key = `${collection}/${parent.id}`;
        const name = names.get(key) ?? this.nameOf(parent.id, collection).pipe(takeUntil(over), shareReplay(1));
        names.set(key, name);
        return name;
      };
      const messages = this.documents.live<MessageRecord>(this.messagesCollectionName, {
        where: [
          ['customers', 'array-contains', email],
          ['state', '==', 'sent'],
        ],
        order: '-date.added',
      });
      return messages.pipe(
        switchMap(({ records, isCurrent }) => {
          const named = records.map(record => nameOf(record).pipe(map(title => ({ ...record, title }))));
          return (named.length ? combineLatest(named) : of([])).pipe(map(records => ({ records, isCurrent })));
        }),
        finalize(() => over.next()),
      );
    });
  }

  getParentByTypeAndId(id: string, collection: string): Observable<Answer<{ name?: string }>> {
    return this.documents.live<{ name?: string }>(collection, { where: [['id', '==', id]] });
  }

  /** Without an answer the message is shown all the same; the name follows. */
  private nameOf(id: string, collection: string): Observable<string> {
    const name = this.getParentByTypeAndId(id, collection).pipe(
      map(({ records: [sender] }) => sender?.name ?? ''),
      catchError(() => of('')),
      shareReplay({ bufferSize: 1, refCount: true }),
    );
    return merge(
      name,
      timer(PATIENCE).pipe(
        map(() => ''),
        takeUntil(name),
      ),
    );
  }
}

/** "distributor" stands in "Distributors". Only letters pass: what others wrote must not lead to another path. */
const collectionOf = (type: unknown): string | undefined =>
  typeof type === 'string' && /^[A-Za-z]+$/.test(type) ? `${type.charAt(0).toUpperCase()}${type.slice(1)}s` : undefined;

/** The body as one plain line of a list. */
export const listText = (html = ''): string => html.replace(/<[^>]*>?/g, '').replace(/&nbsp;?/g, ' ');
