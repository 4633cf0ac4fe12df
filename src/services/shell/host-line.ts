import { makeAutoObservable } from 'mobx';

/** Whether the program that gives the page its machine answers. */
export class HostLine {
  isLost = false;

  constructor() {
    makeAutoObservable(this);
  }
}
