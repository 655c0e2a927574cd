import { Injectable } from '@angular/core';
import { io, type Socket } from 'socket.io-client';
import { localClouds, outsideAddress } from '#platform/local-clouds';

/** Milliseconds until a lost connection is tried again, at most. */
const PATIENCE = 3000;

export interface EventListener {
  /** The texts of this event are wanted. */
  event: string;
  told(text: string): void;
  /** Each time that there is a connection. What is sent then arrives before anything is told. */
  connected(send: (name: string, message: object) => void): void;
  /** What happens now isn't told. */
  lost(): void;
}

/** What clouds tell as it happens, by the Socket.IO protocol. A lost connection comes back by itself. */
@Injectable({ providedIn: 'root' })
export class EventSockets {
  /** Returns the way to end it. */
  open(address: string, listener: EventListener): () => void {
    let socket: Socket | undefined;
    let isOver = false;
    void localClouds()
      .catch(() => undefined)
      .then(() => {
        if (!isOver) socket = connect(address, listener);
      });
    return () => {
      isOver = true;
      socket?.off().disconnect();
    };
  }
}

function connect(address: string, { event, told, connected, lost }: EventListener): Socket {
  const { origin, pathname } = new URL(outsideAddress(address));
  const path = `${pathname.replace(/\/$/, '')}/socket.io`; // in the address itself it would name a channel
  const socket = io(origin, { path, transports: ['websocket'], forceNew: true, reconnectionDelayMax: PATIENCE });
  socket.on(event, (message: unknown) => told(typeof message === 'string' ? message : JSON.stringify(message)));
  socket.on('connect', () => connected((name, message) => socket.emit(name, message)));
  socket.on('connect_error', lost);
  socket.on('disconnect', reason => {
    lost();
    // The only end after which the client doesn't try again.
    if (reason === 'io server disconnect') setTimeout(() => socket.hasListeners('connect') && socket.connect(), PATIENCE);
  });
  return socket;
}
