import * as edits from './edit-product';
import * as lookups from './product-lookups';

type Saves = typeof import('./save-product');

/** Fetched when it is first needed: the letters under which names are found take a table of all Chinese characters, as large as the till's page. */
const saves = (): Promise<Saves> => import('./save-product');

/** The merchant's products in the till's own database. A write and the change for the server are stored together. */
export class ProductService {
  readonly getProducts = lookups.getProducts;
  readonly getProductByBarcode = lookups.getProductByBarcode;
  readonly getProductById = lookups.getProductById;
  readonly getProductByPluCode = lookups.getProductByPluCode;
  readonly getSubProductByMasterBarcode = lookups.getSubProductByMasterBarcode;
  readonly getLargeProductBySmallBarcode = lookups.getLargeProductBySmallBarcode;
  readonly searchProducts = lookups.searchProducts;
  readonly getLowStockProducts = lookups.getLowStockProducts;

  readonly saveProducts: Saves['saveProducts'] = async (...args) => (await saves()).saveProducts(...args);
  readonly createProduct: Saves['createProduct'] = async (...args) => (await saves()).createProduct(...args);
  readonly updateProduct: Saves['updateProduct'] = async (...args) => (await saves()).updateProduct(...args);
  readonly saveProductToLocalWithSupplier: Saves['saveProductToLocalWithSupplier'] = async (...args) => (await saves()).saveProductToLocalWithSupplier(...args);
  readonly saveProductToLocal: Saves['saveProductToLocal'] = async (...args) => (await saves()).saveProductToLocal(...args);

  readonly updatePrice = edits.updatePrice;
  readonly updateProductPrice = edits.updateProductPrice;
  readonly updateProductPriceByBarcode = edits.updateProductPriceByBarcode;
  readonly updateProductStock = edits.updateProductStock;
  readonly clearPackageRelation = edits.clearPackageRelation;
  readonly deleteProduct = edits.deleteProduct;
  readonly deleteProducts = edits.deleteProducts;
}
