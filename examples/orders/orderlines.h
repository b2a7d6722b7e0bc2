// The articles of the order on which a query stands, with a picture of the selected one. Whatever
// changes them becomes the order's amount.
#pragma once

#include "vbutton.h"
#include "vcombobox.h"
#include "vdatatarget.h"
#include "vdialog.h"
#include "vlistview.h"
#include "vpicturebox.h"
#include "vquery.h"

class OrderFields;

class OrderLines : public VModelessDialog {
    VCLASS(OrderLines, VModelessDialog)
public:
    // Articles are added to orders that have been saved, which is left to the fields.
    OrderLines(VQuery& orders, OrderFields& fields);

    // Reads them again.
    void Read();

private:
    bool Bind(VWindow*, VEventData*);
    bool OrderChanged(VObject*, VDataAvailableEventData*);
    bool Resized(VWindow*, VEventData*);
    bool LineChosen(VObject*, VEventData*);
    bool Add(VObject*, VEventData*);
    bool Remove(VObject*, VEventData*);
    bool KeyPressed(VObject*, VKeyPressEventData* data);
    bool QuantityTyped(VObject*, VListViewItemEventData* data);

    void ShowPicture();
    void SumUp();

    VQuery& fOrders;
    OrderFields& fFields;
    VQuery fLines, fArticles, fPictures;
    VDataTarget fOrder{this, VDataTargetType::Navigator};
    long fNumber = 0;   // of the order whose lines are shown
    VString fPictured;  // the article

    VListView fList;
    VComboBox fArticle;
    VCommandButton fAdd, fRemove;
    VPictureBox fPicture;
};
