import * as edits from './edit-product';
import * as lookups from './product-lookups';
import * as saves from './save-product';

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

  readonly createProduct = saves.createProduct;
  readonly updateProduct = saves.updateProduct;
  readonly saveProductToLocalWithSupplier = saves.saveProductToLocalWithSupplier;
  readonly saveProductToLocal = saves.saveProductToLocal;

  readonly updatePrice = edits.updatePrice;
  readonly updateProductPrice = edits.updateProductPrice;
  readonly updateProductPriceByBarcode = edits.updateProductPriceByBarcode;
  readonly updateProductStock = edits.updateProductStock;
  readonly clearPackageRelation = edits.clearPackageRelation;
  readonly deleteProduct = edits.deleteProduct;
  readonly deleteProducts = edits.deleteProducts;
}
