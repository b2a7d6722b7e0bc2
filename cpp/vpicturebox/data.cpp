// Pictures of a data source.
#include "vbuffer.h"
#include "vcontrol/databinding.h"
#include "vfilepath.h"
#include "vpicturebox.h"
#include "vstring.h"

static VBitmap ReadBitmap(const VDataValue& value) {
    if (value.GetType() == VDataType::BINARY)
        return VBitmap(value.GetBINARY());
    if (value.GetType() != VDataType::CHAR || value.GetCHAR().GetEmpty())
        return {};
    VFilePath file(value.GetCHAR());
    if (!file.Exists())
        file = file.Search();
    return VBitmap(file.GetAnsiText(), false);
}

class VPictureBox::Binding : public ShownValueBinding {
public:
    explicit Binding(VPictureBox& box) : ShownValueBinding(box), fBox(box) {}

private:
    int GetValueType() const override { return VDataType::Default; }

    bool Show(const VDataValue* value) override {
        fBox.SetBitmap(value ? ReadBitmap(*value) : VBitmap());
        return true;
    }

    // The name of a file stays as it is.
    bool Write() override {
        const VDataColumn& column = GetDataSource()->GetColumn(GetTarget().GetIndex());
        if (column.GetNativeType() != VDataType::BINARY)
            return true;
        VBuffer image;
        const VBitmap bitmap = fBox.GetBitmap();
        return !bitmap.GetValid() ? GetTarget().SetSourceValue(VDataValue())
                                  : bitmap.Save(image, 0) && GetTarget().SetSourceValue(image);
    }

    VPictureBox& fBox;
};

bool VPictureBox::AllocDTCell() {
    if (!fBinding)
        fBinding = std::make_unique<Binding>(*this);
    return true;
}
