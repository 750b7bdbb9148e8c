/** Developers sign in by a choice of their own, never by starting the client. */
export default function devLogin() {}
