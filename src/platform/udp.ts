export interface Datagram {
  socket: number;
  data: Uint8Array;
  /** Who sent it. */
  address: string;
}

/** Short messages between the machines of the shop, which may get lost. What arrives is told by the event `udp.data`. */
export interface UdpPlatform {
  /** Answers the socket's number. Several programs can hear one port; 0 stands for any free one. */
  open(port: number): Promise<number>;
  /** To one machine, or to all of the shop's network where no address is given. */
  send(socket: number, data: Uint8Array, port: number, address?: string): Promise<void>;
  close(socket: number): Promise<void>;
}
