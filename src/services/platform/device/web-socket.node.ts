import WebSocket from 'ws'

/** Node has none of its own before version 22. */
export const webSocket = WebSocket
