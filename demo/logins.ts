/** The accounts of the sample shop. */
export const demoMerchant = { merchantId: '100001', phone: '13800138000', password: '123456', name: '丰收生鲜超市' } as const;

/** May sell, and little else. */
export const demoCashier = { merchantId: demoMerchant.merchantId, employeeNo: '101', password: '111111', name: '古丽' } as const;

/** May do everything. */
export const demoManager = { merchantId: demoMerchant.merchantId, employeeNo: '201', password: '222222', name: '王建国' } as const;
