/** A group of people who help each other. */
export interface ChatRoomRecord {
  id: string;
  createdAt: string;
  /** Address of its owner. */
  createdBy: string;
  lastUpdated: string;
  roomName: string;
  /** Addresses of its members. */
  participants: string[];
}

export type ChatMessageType = 'message' | 'divider' | 'alert' | 'location' | 'session-start' | 'session-stop';

export interface ChatMessageRecord {
  id: string;
  roomId: string;
  timeStamp: string;
  senderName: string;
  senderEmail: string;
  /** The text, or the picture of a place as a data URL. */
  message: string;
  type: ChatMessageType;
  /** Names of those who have seen it, the sender's among them. */
  seenBy: string[];
  /** Address of a picture. */
  profilePic: string;
}

/** A call for help, with the positions of who has called. */
export interface AssistanceSessionRecord {
  id: string;
  roomId: string;
  started: string;
  /** Empty while it is active. */
  ended: string;
  requesterEmail: string;
  requesterName: string;
  /** Empty until somebody takes it over. */
  performerEmail: string;
  performerName: string;
  active: boolean;
}

export interface LocationRecord {
  id: string;
  sessionId: string;
  latitude: number;
  longitude: number;
  /** Degrees clockwise from north, when known. */
  rotation?: number;
  timeStamp: string;
}

/** Ready sentences of one person. */
export interface PredefinedMessagesRecord {
  id: string;
  email: string;
  messages: string[];
}

/** A saved place of a group. */
export interface PlaceRecord {
  id: string;
  roomId: string;
  name: string;
  icon: string;
  lat: number;
  lng: number;
}

/** Until the person has written others. They are sent as they stand, so they aren't translated. */
export const staticPredefinedMessages = ['Thank you.', "I'm on my way!", 'I need your help!', "I'm in trouble!", 'Call the police!'];

/** A person as the groups know them. */
export interface Member {
  email: string;
  /** First and last name: others see who has seen a message by it. */
  name: string;
}
