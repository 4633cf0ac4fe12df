import { makeAutoObservable } from 'mobx';

/** The eight pages of the main frame, by the names under which the whole till knows them. */
export type PageName = '收银' | '订单' | '商品' | '会员' | '营销' | '库存' | '统计' | '设置';

/** Which page of the main frame is showing: the tills leave scanner and keys alone while it is not theirs. */
export class PageStateService {
  currentPage: PageName = '收银';

  constructor() {
    makeAutoObservable(this, {}, { deep: false });
  }

  setCurrentPage(page: PageName): void {
    if (page === this.currentPage) return;
    console.log(`📍 PageStateService: 页面切换 ${this.currentPage} -> ${page}`);
    this.currentPage = page;
  }

  /** Whether the cashier page is the one that shows. */
  get isCurrentPage(): boolean {
    return this.currentPage === '收银';
  }
}
